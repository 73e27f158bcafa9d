import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import { type FilledPage, withApplication } from '../filled-page.ts'
import { recordFrames } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'
import { median, percentile } from '../percentile.ts'
import { reactionTime } from '../reaction-time.ts'
import { fillPause, LARGE_SAMPLE, watchFill } from '../watch-fill.ts'

/** What changes in such a network within the month that the feed shows. */
const FEED_EVENTS = 10_000
/** No page of rows has been asked for so long: all have come. */
const STILL_MS = 15_000
/** What was read last is analysed and can be searched by then. */
const SETTLING_MS = 60_000
/** By then a screen has prepared what it shows, and nothing of the step before is left. */
const LOOKING_MS = 1500
const ROUNDS = 8
const HOVER_DELAY_MS = 500
const GESTURE_PX = 600
const EVENT_MS = 16
const PHOTOS = 8

const ROW = '[data-inbox-row-id]:visible'
const link = (page: Page, name: string) => page.getByRole('link', { name, exact: true })
const button = (page: Page | Locator, name: string) => page.getByRole('button', { name, exact: true })

async function signInAndFill(page: Page) {
  const signIn = button(page, 'Continue with Google')
  await signIn.waitFor()
  await watchFill(page)
  await signIn.click()
  for (const section of ['Feed', 'Network', 'Groups', 'Inbox']) {
    await link(page, section).click()
    await page.locator('[data-web-route-root] [data-interactive-row]:visible').first().waitFor()
  }
  await fillPause(page, STILL_MS)
  await sleep(SETTLING_MS)
}

/** Whether its page is still open from before or not. */
async function openTop20(page: Page) {
  await link(page, 'Groups').click()
  const group = page.getByRole('region', { name: 'Top 20' })
  await button(page, 'Open Top 20').or(group).first().waitFor()
  if (!(await group.isVisible())) await button(page, 'Open Top 20').press('Enter')
  await group.waitFor()
}

/** From the end of the hover delay until the rail shows the person with their groups. */
async function hoverMember(page: Page) {
  await openTop20(page)
  const rows = page.locator('[data-interactive-row]:visible', { has: page.getByRole('button', { name: /^Open / }) })
  await rows.nth(ROUNDS).waitFor()
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await page.mouse.move(0, 0)
    await sleep(LOOKING_MS)
    const name = (await rows.nth(round).getByRole('button').first().getAttribute('aria-label'))!.slice('Open '.length)
    const hover = () => rows.nth(round).hover()
    times.push((await reactionTime(page, 'pointerover', hover, isRailFilled, name)) - HOVER_DELAY_MS)
  }
  return median(times)
}

/** In the page. */
function isRailFilled(name: string) {
  const text = document.querySelector('[aria-label="Context panel"]')?.textContent
  return Boolean(text?.includes(name) && text.includes('Groups'))
}

async function focusImportant(page: Page) {
  await link(page, 'Inbox').click()
  await page.getByRole('tab', { name: 'Important' }).click()
  await page.locator(ROW).nth(ROUNDS).waitFor()
  await page.locator(ROW).first().locator('[data-row-primary-action]').focus()
}

const focusedRow = (page: Page) =>
  page.evaluate(() => document.activeElement!.closest('[data-inbox-row-id]')!.getAttribute('data-inbox-row-id')!)

/** From "e" on a row of Important until it is gone. */
async function archiveRow(page: Page) {
  await focusImportant(page)
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await sleep(LOOKING_MS)
    const archive = () => page.keyboard.press('e')
    times.push(await reactionTime(page, 'keydown', archive, isRowGone, await focusedRow(page)))
  }
  return median(times)
}

/** In the page. */
const isRowGone = (id: string) =>
  [...document.querySelectorAll(`[data-inbox-row-id="${id}"]`)].every(row => !row.checkVisibility())

/** From Enter on a row, once its mail is prepared, until the mail's frame is revealed. */
async function openMail(page: Page) {
  await focusImportant(page)
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await sleep(LOOKING_MS)
    times.push(await reactionTime(page, 'keydown', () => page.keyboard.press('Enter'), isMailShown, null))
    await page.keyboard.press('Escape')
    await page.locator(ROW).first().waitFor()
    await page.keyboard.press('j')
  }
  return median(times)
}

/** In the page. */
const isMailShown = () =>
  [...document.querySelectorAll('[data-mail-body] iframe')].some(frame =>
    frame.checkVisibility({ visibilityProperty: true }),
  )

/**
 * Types names letter by letter. Of each name the slowest letter counts, which is mostly the one from which on few people
 * match. The names are of people whom the user hasn't met, who come last in every list.
 */
async function typeNames(page: Page, names: readonly string[], field: Locator, row: string) {
  const times: number[] = []
  for (const name of names) {
    await field.fill('')
    let slowest = 0
    for (let length = 1; length <= name.length; length++) {
      const text = name.slice(0, length)
      const type = () => page.keyboard.type(text.at(-1)!)
      slowest = Math.max(slowest, await reactionTime(page, 'keydown', type, isFound, { row, text }))
    }
    times.push(slowest)
  }
  return median(times)
}

/** In the page. */
const isFound = ({ row, text }: { row: string; text: string }) =>
  [...document.querySelectorAll(row)].some(
    found => found.checkVisibility() && found.textContent.toLowerCase().includes(text.toLowerCase()),
  )

const findStrangers = async ({ write }: Pick<FilledPage, 'write'>) =>
  (
    await write(
      `SELECT min(full_name) AS name FROM contacts
       WHERE NOT is_archived AND NOT is_self AND last_touch_at IS NULL AND relationship_type <> 'lead'
       GROUP BY lower(full_name) HAVING count(*) = 1 ORDER BY md5(min(full_name)) LIMIT $1`,
      [ROUNDS],
    )
  ).map(({ name }) => String(name))

async function addressMail({ page, write }: FilledPage) {
  await link(page, 'Inbox').click()
  await page.keyboard.press('ControlOrMeta+n')
  const composer = page.locator('[data-compose-layout]:visible')
  const field = composer.getByRole('combobox', { name: 'To', exact: true })
  await field.click()
  const time = await typeNames(page, await findStrangers({ write }), field, '[data-compose-layout] [role=option]')
  await field.fill('')
  await button(composer, 'Close').click()
  return time
}

async function pickPeople({ page, write }: FilledPage) {
  await openTop20(page)
  await button(page, 'Add people').click()
  const field = page.getByLabel('Search your network')
  await field.click()
  const time = await typeNames(page, await findStrangers({ write }), field, '[role=dialog] [role=checkbox]')
  await button(page, 'Cancel').click()
  return time
}

/** From the click on Pin until the row has left its place among the others. */
async function pinUpdate(page: Page) {
  await link(page, 'Feed').click()
  const list = page.getByRole('list', { name: 'Feed', exact: true })
  const unpinned = list.getByRole('listitem').filter({ has: button(page, 'Pin') })
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await list.locator('..').evaluate(scroller => scroller.scrollTo(0, 0))
    await sleep(LOOKING_MS)
    const row = unpinned.first()
    const id = (await row.locator('[data-cmd-feed-id]').getAttribute('data-cmd-feed-id'))!
    const place = (await row.getAttribute('aria-posinset'))!
    const pin = button(row, 'Pin')
    await row.hover()
    times.push(await reactionTime(page, 'click', () => pin.click(), hasMoved, { id, place }))
  }
  return median(times)
}

/** In the page. */
const hasMoved = ({ id, place }: { id: string; place: string }) =>
  document.querySelector(`[aria-posinset="${place}"] [data-cmd-feed-id]:not([data-cmd-feed-id="${id}"])`) !== null

/** From the click on a mailbox until its first rows are there. */
async function openFolder(page: Page, name: string) {
  await link(page, 'Inbox').click()
  const folder = page.getByRole('navigation', { name: 'Mailboxes' }).getByRole('button', { name, exact: true })
  await button(page, 'Mailboxes').waitFor()
  if (!(await folder.isVisible())) await button(page, 'Mailboxes').click()
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await page
      .getByRole('button', { name: /^Other/ })
      .first()
      .click()
    await sleep(LOOKING_MS)
    const shown = await page.locator(ROW).evaluateAll(rows => rows.map(row => row.getAttribute('data-inbox-row-id')!))
    times.push(await reactionTime(page, 'click', () => folder.click(), hasOtherRows, shown))
  }
  return median(times)
}

/** In the page. */
const hasOtherRows = (before: readonly string[]) =>
  [...document.querySelectorAll('[data-inbox-row-id]')].some(
    row => row.checkVisibility() && !before.includes(row.getAttribute('data-inbox-row-id')!),
  )

interface Smoothness {
  /** The longest task, in milliseconds of work. */
  longest: number
  /** 95 of 100 frames stay below it. */
  frame: number
}

async function takeSmoothness(page: Page, gesture: () => Promise<void>): Promise<Smoothness> {
  const rounds: Smoothness[] = []
  for (let round = 0; round < 3; round++) {
    const { frames, tasks } = await recordFrames(page, gesture)
    rounds.push({ longest: Math.max(...tasks), frame: percentile(frames, 0.95) })
  }
  // Whatever else runs on the machine only ever adds to the work.
  return {
    longest: Math.min(...rounds.map(({ longest }) => longest)),
    frame: Math.min(...rounds.map(({ frame }) => frame)),
  }
}

/** Drags the map to and fro, and zooms out and in again, over everybody in Europe. */
async function moveMap(page: Page) {
  await link(page, 'Home').click()
  const [map, nearby] = [page.getByRole('region', { name: 'Network map' }), page.locator('[data-home-nearby]')]
  await map.or(nearby).first().waitFor()
  if (await nearby.isVisible()) {
    await nearby.click()
    await button(page, 'Show everyone').click()
  }
  await map
    .getByRole('button', { name: / people$/ })
    .first()
    .waitFor()
  for (let level = 0; level < 4; level++) await button(page, 'Zoom out').click()
  await sleep(4 * LOOKING_MS)
  const { x, y, width, height } = (await map.boundingBox())!
  const center = { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
  const devtools = await page.context().newCDPSession(page)
  type MouseEvent = Parameters<typeof devtools.send<'Input.dispatchMouseEvent'>>[1]
  /** Like a hand, which doesn't wait: each event is answered with a frame, and without a GPU those take long. */
  async function perform(events: readonly Partial<MouseEvent>[]) {
    const answers: Promise<unknown>[] = []
    for (const event of events) {
      answers.push(devtools.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...center, ...event }))
      await sleep(EVENT_MS)
    }
    await Promise.all(answers)
    await sleep(500)
  }
  const held = { button: 'left', buttons: 1, clickCount: 1 } as const
  const shifts = Array.from({ length: 180 }, (_, step) => Math.sin((step / 180) * 2 * Math.PI) * (GESTURE_PX / 2))
  const turnWheel = (deltaY: number) =>
    perform(Array.from({ length: 40 }, () => ({ type: 'mouseWheel', deltaX: 0, deltaY })))
  return takeSmoothness(page, async () => {
    await perform([
      {},
      { type: 'mousePressed', ...held },
      ...shifts.map(shift => ({ ...held, x: center.x + shift, y: center.y + shift / 3 })),
      { type: 'mouseReleased', ...held, buttons: 0 },
    ])
    await turnWheel(20)
    await turnWheel(-20)
  })
}

/** The sample's portraits and logos are SVG drawings, each of which costs the page far more than a photo does. */
async function showPhotos(page: Page, portraits: Locator) {
  // Places, since the directory may replace the elements meanwhile.
  const places = await portraits.evaluateAll(images => images.map(image => image.getBoundingClientRect().toJSON()))
  const photos: Buffer[] = []
  for (const clip of places.slice(0, PHOTOS)) photos.push(await page.screenshot({ type: 'jpeg', clip }))
  let shown = 0
  await page.route('**/sample/**', route =>
    route.fulfill({ contentType: 'image/jpeg', body: photos[shown++ % PHOTOS]! }),
  )
}

async function scrollDirectory(page: Page) {
  await link(page, 'Network').click()
  const list = page.getByRole('list', { name: 'Contacts directory' })
  await list.getByRole('listitem').first().waitFor()
  await showPhotos(page, list.locator('[data-person-avatar] img'))
  await sleep(2 * LOOKING_MS)
  const { x, y } = (await list.locator('..').boundingBox())!
  const devtools = await page.context().newCDPSession(page)
  return takeSmoothness(page, () =>
    devtools
      .send('Input.synthesizeScrollGesture', {
        x: Math.round(x + 200),
        y: Math.round(y + 200),
        yDistance: -8000,
        speed: 2000,
        gestureSourceType: 'mouse',
      })
      .then(() => {}),
  )
}

async function takeFigures() {
  const both = async ({ page }: FilledPage) => {
    await signInAndFill(page)
    return { hover: await hoverMember(page), archive: await archiveRow(page) }
  }
  const small = await withApplication([], both)
  return withApplication(LARGE_SAMPLE, async filled => {
    const { page, write } = filled
    await write(CHANGES_SQL, [FEED_EVENTS])
    const own = await both(filled)
    return {
      hover: own.hover / small.hover,
      archive: own.archive / small.archive,
      mail: await openMail(page),
      address: await addressMail(filled),
      pin: await pinUpdate(page),
      picker: await pickPeople(filled),
      sent: (await openFolder(page, 'Sent')) / (await openFolder(page, 'Archive')),
      map: await moveMap(page),
      directory: await scrollDirectory(page),
    }
  })
}

/** New headlines of as many people, spread over the last four weeks. */
const CHANGES_SQL = `
  INSERT INTO feed_events (user_id, workspace_id, event_type, title, contact_id, source_id, event_data, created_at)
  SELECT user_id, workspace_id, 'headline_change', full_name || ' has a new headline', id, 'many-' || id,
    json_build_object('previousValue', 'Until now ' || headline, 'newValue', headline, 'detectedAt', at, 'occurrenceId', id),
    at
  FROM (
    SELECT *, now() - row_number() OVER () * interval '4 weeks' / $1::int AS at FROM contacts
    WHERE NOT is_self AND NOT is_archived LIMIT $1::int
  ) AS changed`

let taken: ReturnType<typeof takeFigures> | null = null
const figures = () => (taken ??= takeFigures())
type Figures = Awaited<ReturnType<typeof takeFigures>>

const figure = (name: string, unit: string, limit: number, read: (figures: Figures) => number): Measurement => ({
  name,
  unit,
  limit,
  measure: async () => read(await figures()),
})

const measurements: Measurement[] = [
  figure('hover-to-filled-rail', 'of small', 2, ({ hover }) => hover),
  figure('archive-key-to-row-gone', 'of small', 2, ({ archive }) => archive),
  figure('enter-to-mail-body', 'ms', 100, ({ mail }) => mail),
  figure('recipient-key-to-suggestions', 'ms', 100, ({ address }) => address),
  figure('pin-to-moved-row', 'ms', 150, ({ pin }) => pin),
  figure('people-picker-key-to-rows', 'ms', 150, ({ picker }) => picker),
  figure('first-rows-of-sent', 'of archive', 2, ({ sent }) => sent),
  figure('map-longest-task', 'ms', 50, ({ map }) => map.longest),
  figure('map-work-per-frame', 'ms', 8, ({ map }) => map.frame),
  figure('directory-longest-task', 'ms', 50, ({ directory }) => directory.longest),
  figure('directory-work-per-frame', 'ms', 8, ({ directory }) => directory.frame),
]
export default measurements
