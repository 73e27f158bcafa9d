import { expect, test } from 'vitest'
import { openForTest, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const poll = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS, interval: 250 })

test('one sign-in at LinkedIn fills the network, and the server follows the session until it ends', LONG, async () => {
  const application = await openForTest()
  const { page, server } = application
  const read = async (name: string) => (await fetch(`${server}/stand-in/${name}`)).json()
  const status = () => page.evaluate(() => zenqoDesktop!.getDesktopStatus())
  await signIn(page)
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  await page.getByRole('tab', { name: 'Contacts' }).waitFor()
  await poll(() => read('capture')).toMatchObject({ devices: [{ isReady: false }] })

  const connected = page.evaluate(() => zenqoDesktop!.connectLinkedIn())
  const site = await application.linkedInPage()
  await site.getByRole('button', { name: 'Sign in' }).click({ timeout: TIMEOUT_MS })
  expect(await connected).toMatchObject({ ok: true, data: { alreadyLive: false } })

  // The site has 30 connections that the sample lacks, and 10 with a new job.
  await poll(() => read('capture')).toMatchObject({
    devices: [{ isReady: true, isArmed: true }],
    pass: { complete: true, coverage: { total: 40, rich: 40 } },
  })
  const { requests } = await read('linkedin')
  const connections = requests.find(({ path }: { path: string }) => path.includes('/connections?'))
  expect(connections.headers).toMatchObject({
    cookie: expect.stringContaining('li_at='),
    'user-agent': expect.stringMatching(/Macintosh.* Chrome\/\d/),
    'sec-ch-ua-platform': '"macOS"',
  })

  await page.getByRole('link', { name: 'Home', exact: true }).click()
  const ask = async (question: string) => {
    await page.getByRole('textbox').first().fill(question)
    await page.keyboard.press('Enter')
  }
  await ask('Search LinkedIn for engineer')
  await page.locator('[data-role=assistant]').filter({ hasText: 'from your Mac' }).waitFor()

  await sendJson('PUT', `${server}/stand-in/linkedin`, { mood: 'challenge' })
  await ask('Search LinkedIn for lawyer')
  await page.getByText('Sign in to LinkedIn, then ask again.').waitFor()
  expect(await status()).toMatchObject({ checkpointReason: 'challenge', linkedinSessionReady: 'not-ready' })
  const reconnected = page.evaluate(() => zenqoDesktop!.connectLinkedIn())
  await poll(() => read('capture')).toMatchObject({ devices: [{ isReady: false }] })
  await site.getByRole('button', { name: 'Verify' }).click()
  expect(await reconnected).toMatchObject({ ok: true })
  await poll(status).toMatchObject({ checkpointReason: null, linkedinSessionReady: 'ready' })
  await poll(() => read('capture')).toMatchObject({ devices: [{ isReady: true }] })

  expect(await page.evaluate(() => zenqoDesktop!.disconnectLinkedIn())).toBe(true)
  expect(await site.context().cookies()).toEqual([])
  await poll(() => read('capture')).toMatchObject({ devices: [{ isReady: false }] })
})
