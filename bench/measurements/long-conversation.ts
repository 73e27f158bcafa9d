import type { Page } from 'playwright-core'
import { type FilledPage, withApplication } from '../filled-page.ts'
import { workPerFrame } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'

/** Turns. The sample has a conversation of each length. */
const SHORT = 2
const LONG = 200
/** Whatever else the machine does only ever adds to the work, so the calmest round counts. */
const ROUNDS = 4
const STREAMING_MS = 5000
const KEYS = 60
const KEY_MS = 50
/** The first fill would count as work. */
const STARTING_MS = 20_000
/** So would a conversation that has just opened, or an answer that has just ended. */
const SETTLING_MS = 2000

/** How many milliseconds the page works while an answer streams, and while the user types, in either conversation. */
async function takeFigures({ page, write }: FilledPage) {
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('tab', { name: 'History' }).waitFor()
  await page.waitForTimeout(STARTING_MS)
  const short = { id: await findConversation(write, SHORT), words: Infinity, keys: Infinity }
  const long = { id: await findConversation(write, LONG), words: Infinity, keys: Infinity }
  for (let round = 0; round < ROUNDS; round++) {
    for (const conversation of [short, long]) {
      await openConversation(page, conversation.id)
      conversation.keys = Math.min(conversation.keys, await workOfKeys(page))
      conversation.words = Math.min(conversation.words, await workOfWords(page))
    }
  }
  console.log(`  words: ${short.words.toFixed()} and ${long.words.toFixed()} ms of work`)
  console.log(`  keys: ${short.keys.toFixed()} and ${long.keys.toFixed()} ms of work`)
  return { words: long.words / short.words, keys: long.keys / short.keys }
}

async function findConversation(write: FilledPage['write'], turns: number): Promise<string> {
  // The history leaves out what was said by text message.
  const sql = `SELECT conversation_id AS id
    FROM chat_messages JOIN chat_conversations ON chat_conversations.id = conversation_id
    WHERE role = 'user' AND metadata ->> 'surface' IS NULL
    GROUP BY 1 HAVING count(*) = $1 ORDER BY max(chat_messages.created_at) DESC LIMIT 1`
  const [row] = await write(sql, [turns])
  if (!row) throw new Error(`The sample has no conversation of ${turns} turns`)
  return String(row.id)
}

async function openConversation(page: Page, id: string) {
  await page.getByRole('tab', { name: 'History' }).click()
  await page.locator(`[data-conversation-id="${id}"]`).click()
  await page.locator('[data-role=assistant]').last().waitFor()
  await page.waitForTimeout(SETTLING_MS)
}

const fieldOf = (page: Page) => page.getByRole('textbox', { name: 'Reply to Qiro' })

async function workOfKeys(page: Page): Promise<number> {
  await fieldOf(page).click()
  return workDuring(page, () => page.keyboard.type('a'.repeat(KEYS), { delay: KEY_MS }))
}

async function workOfWords(page: Page): Promise<number> {
  // This answer goes on until it is stopped.
  await fieldOf(page).fill('Show endless')
  await fieldOf(page).press('Enter')
  await page.locator('[data-role=assistant]', { hasText: 'This answer goes on' }).last().waitFor()
  const work = await workDuring(page, () => page.waitForTimeout(STREAMING_MS))
  await page.getByRole('button', { name: 'Stop' }).click()
  await page.waitForTimeout(SETTLING_MS)
  return work
}

const workDuring = async (page: Page, run: () => Promise<void>) =>
  (await workPerFrame(page, run)).reduce((sum, work) => sum + work, 0)

let taken: ReturnType<typeof takeFigures> | null = null
const figures = () => (taken ??= withApplication([], takeFigures))

const unit = `of ${SHORT} turns`
const measurements: Measurement[] = [
  { name: 'streamed-words-with-200-turns', unit, limit: 1.5, measure: async () => (await figures()).words },
  { name: 'keys-in-composer-with-200-turns', unit, limit: 1.5, measure: async () => (await figures()).keys },
]
export default measurements
