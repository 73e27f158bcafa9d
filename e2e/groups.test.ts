import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { LONG } from './timeouts.ts'

let page: Page
openForFile(async application => {
  page = application.page
  await signIn(page)
})
beforeEach(() => page.getByRole('link', { name: 'Groups', exact: true }).click(), LONG.timeout)

const button = (name: string) => page.getByRole('button', { name, exact: true })
const shown = (text: string) => page.getByText(text, { exact: true }).filter({ visible: true }).first()

test('cancelling a new group with a taken name leaves the group that bears it', LONG, async () => {
  await shown('15 people').waitFor()
  await button('New group').click()
  await page.getByLabel('Describe the group').fill('investors')
  await button('Pick people myself').click()
  await shown('Add people to investors 2').waitFor()
  await button('Cancel').click()
  await button('Open Investors').waitFor()
  await button('Open investors 2').waitFor({ state: 'detached' })
  await button('Open Investors').press('Enter')
  await page.getByRole('region', { name: 'Investors' }).getByText('15 people').waitFor()
})

test('Top 20 stops at 20, and an addition can be undone', LONG, async () => {
  await button('Open Top 20').press('Enter')
  await shown('17 of 20 people').waitFor()
  await button('Add people').click()
  await page.getByLabel('Search your network').fill('director')
  const free = page.getByRole('checkbox', { checked: false, disabled: false })
  for (let place = 0; place < 3; place++) await free.first().click()
  await shown('3 selected · 20 of 20').waitFor()
  expect(await free.count()).toBe(0)
  await button('Add 3').click()
  // The pointer keeps the toast open.
  await button('Undo').hover()
  await shown('20 of 20 people').waitFor()
  await button('Undo').click()
  await shown('17 of 20 people').waitFor()
})
