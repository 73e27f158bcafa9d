import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

let page: Page
let server: string
const pageErrors: Error[] = []
openForFile(async application => {
  ;({ page, server } = application)
  page.on('pageerror', error => pageErrors.push(error))
  await signIn(page)
  await link('Network').waitFor()
})
afterAll(() => expect(pageErrors).toEqual([]))

const link = (name: string) => page.getByRole('link', { name, exact: true })
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const rail = () => page.getByRole('complementary', { name: 'Context panel' })
const open = (address: string) => page.goto(new URL(`/dashboard/${address}`, page.url()).href)
const poll = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS })
const search = () => new URL(page.url()).search
const peopleInLondon = async () =>
  Number(/(\d+) people/.exec((await button(/^London/).getAttribute('aria-label'))!)![1])
/** A point of the Atlantic, when the map shows Europe. */
const clickSea = () => page.mouse.click(200, 500)

test('a half-written note outlives its card, and a person goes into a group and back', LONG, async () => {
  await link('Network').click()
  const list = page.getByRole('list', { name: 'Contacts directory' })
  await page.getByText(/^\d+ contacts$/).waitFor()
  const name = await list.getByRole('heading').first().innerText()
  const card = page.getByRole('article', { name: `Open ${name}` })
  await card.hover()
  await button(`Note about ${name}`).click()
  await page.getByLabel('New note').fill('Ask about the ferry')
  await list.locator('..').evaluate(scroller => scroller.scrollTo(0, scroller.scrollHeight))
  await card.waitFor({ state: 'detached' })
  await list.locator('..').evaluate(scroller => scroller.scrollTo(0, 0))
  await card.hover()
  await button(`Note about ${name}`).click()
  expect(await page.getByLabel('New note').innerText()).toContain('Ask about the ferry')
  await button('Save note').click()

  await card.getByRole('button', { name: 'Add to group' }).click()
  const groups = page.getByRole('dialog', { name: 'Add to groups' })
  const joined = await groups.locator('[aria-pressed="false"]:enabled').last().innerText()
  await groups.getByRole('button', { name: joined }).click()
  await groups.getByRole('button', { name: joined, pressed: true }).waitFor()
  await button('Undo').click()
  await page.keyboard.press('Escape')
  await groups.waitFor({ state: 'hidden' })
  await card.hover()
  await card.getByRole('button', { name: 'Add to group' }).click()
  await groups.locator('[aria-pressed="false"]', { hasText: joined }).waitFor()

  const sql = `UPDATE contacts SET last_touch_at = now(), updated_at = clock_timestamp(), current_title = 'Ferry pilot'
    WHERE id IN (SELECT id FROM contacts WHERE NOT is_self AND NOT is_archived
      ORDER BY last_touch_at DESC NULLS LAST OFFSET 1 LIMIT 20)`
  await sendJson('POST', `${server}/stand-in/write`, { sql })
  // The others show their changes in place.
  await list.getByText('Ferry pilot').first().waitFor()
  // Longer than the pointer's last movement counts.
  await page.keyboard.type('Ferry pilots', { delay: 150 })
  expect(await groups.getByLabel('Find a group').inputValue()).toBe('Ferry pilots')
  // Now they move up, and the list shows them.
  await page.keyboard.press('Escape')
  await card.waitFor({ state: 'detached' })
})

test('a hovered place stays in the rail, a pinned one holds, and faces split on zooming', LONG, async () => {
  await open('network?tab=maps')
  await button(/^London/).hover()
  await rail().getByRole('heading', { name: 'London area' }).waitFor()
  await button(/^Dublin/).click()
  await button(/^London/).hover()
  await page.waitForTimeout(400)
  expect(await rail().getByRole('heading').first().innerText()).toMatch(/^Dublin/)
  await clickSea()
  await rail().waitFor({ state: 'hidden' })

  const before = await peopleInLondon()
  await page.mouse.move(750, 440)
  await page.mouse.wheel(0, -700)
  await poll(peopleInLondon).toBeLessThan(before)
})

test('a map that was hidden leaves the rail to the next page, and comes back where it was', LONG, async () => {
  await open('home?map=1&near=51.5,-0.12')
  await page.getByText(/^[1-9]\d* within 50 km$/).waitFor()
  expect(search()).toBe('?map=1&near=51.5000%2C-0.1200')
  await button('Show everyone').click()
  await poll(search).toBe('?map=1')
  await button(/^London/).click()
  await page.mouse.move(300, 200)
  const { y } = (await button(/^London/).boundingBox())!
  await link('Network').click()
  await page.getByRole('article').first().waitFor()
  expect([await rail().count(), await page.locator('[data-home-map]').count()]).toEqual([0, 0])
  await page.goBack()
  await poll(async () => Math.abs((await button(/^London/).boundingBox())!.y - y)).toBeLessThan(4)
  await button('Back to Home').click()
  await poll(search).toBe('')
})

test("a place's people are listed in the smallest window too", LONG, async () => {
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  await page.setViewportSize({ width: 960, height: 600 })
  await open('home?map=1&near=51.5,-0.12')
  await button(/^London/)
    .first()
    .click()
  await rail()
    .getByText(/closest first$/)
    .waitFor()
  await page.setViewportSize(size)
})

test('another filter closes a place, and leaves the person who was opened in it', LONG, async () => {
  await open('home?map=1&lens=moved')
  await button(/^London/).click()
  await rail().getByText('last 30 days').waitFor()
  await button('7 days').click()
  await rail().waitFor({ state: 'hidden' })
  await button('People').click()
  await button(/^London/).click()
  await rail().getByRole('button').filter({ hasText: 'London, ' }).first().click()
  await rail().getByRole('button', { name: 'Note' }).click()
  await page.keyboard.type('Ask about')
  await button('Filter map by group').click()
  await page.getByRole('option', { name: 'Investors' }).click()
  await button('Heat').click()
  await page.getByLabel('New note').click()
  await page.keyboard.type(' the ferry')
  expect(await page.getByLabel('New note').innerText()).toBe('Ask about the ferry')
  expect(await button(/^Back to London/).count()).toBe(0)
})

test('the list of moves reports a failure, and follows a retry and a new period', LONG, async () => {
  await sendJson('PUT', `${server}/stand-in/faults`, [{ path: '/api/map/moves', status: 503 }])
  await open('home?map=1&lens=moved')
  await button('Moves ›').click()
  await rail().getByText("Couldn't load moves.").waitFor()
  await sendJson('PUT', `${server}/stand-in/faults`, [])
  await button('Try again').click()
  await rail().getByText('Tokyo to San Francisco').first().waitFor()
  await button('7 days').click()
  await rail().getByText('last 7 days').waitFor()
  await button('Heat').click()
  await rail().waitFor({ state: 'hidden' })
  await poll(search).toBe('?map=1&lens=heat')
})
