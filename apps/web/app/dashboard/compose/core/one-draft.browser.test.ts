import { SUSPEND_EVENT } from '@zenqo/contracts/desktop/app-page-pushes.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { array, assert, asyncProperty, constantFrom } from 'fast-check'
import { expect, onTestFinished, test, vi } from 'vitest'
import { registerDraftHolder, takeOverDraft } from './draft-holders.ts'
import { createHeldSend } from '../sending/held-send.ts'
import type { ComposerEnvironment } from './composer-context.ts'
import { createComposer } from './composer.ts'
import type { DraftSave } from './unsaved-drafts.ts'

const SCOPE = { userId: 'user', workspaceId: 'workspace' }
const HOLD_MS = 5000
const STEPS = ['open', 'edit', 'edit', 'send', 'send', 'undo', 'wait', 'phone edits', 'phone sends'] as const
const ENDS = ['quit', 'crash', 'sleep', 'lose the request', 'lose the response'] as const
let lastId = 0

/** The server and the mirror, which agree at once, with the draft and what was sent of it. */
function createStore(id: string) {
  let draft: DraftSave = { id, connectionId: 'work', to: [{ email: 'ada@x.example' }], subject: 'S', bodyText: 'first' }
  const sent: string[] = []
  let fault: string | null = null
  const row = () => ({ id, subject: draft.subject, body_text: draft.bodyText, to_recipients: draft.to })
  const rowsFor = (sql: string): object[] => {
    if (sql.includes('AS scheduled')) return sent.map(() => ({ pending: false, scheduled: false }))
    return sql.includes('provider_message_id') && sent.length === 0 ? [row()] : []
  }
  const save = (next: DraftSave) => void (sent.length === 0 && (draft = next))
  const send = () => void (sent.length === 0 && sent.push(draft.bodyText ?? ''))
  return {
    sent,
    save,
    send,
    draft: () => draft,
    failNext: (step: string) => void (fault = step),
    db: { admission: { accessState: 'active' }, query: async (sql: string) => ({ rows: rowsFor(sql) }) },
    async fetch(path: string, { body }: RequestInit) {
      const lost = fault
      fault = null
      if (lost === 'lose the request') throw new TypeError(lost)
      if (lost === 'lose the session') return Response.json({}, { status: 401 })
      if (path.endsWith('/mail.send')) save(JSON.parse(String(body)).payload)
      send()
      if (lost) throw new TypeError(lost)
      return Response.json({ ok: true })
    },
  }
}

interface Press {
  text: string
  outcome: 'open' | 'sent' | 'undone' | 'reported'
}

/** One start of the application. A crash just never moves its time again. */
function createPage(store: ReturnType<typeof createStore>, presses: Press[]) {
  const time = createFakeTime()
  const target = new EventTarget()
  const key = `${store.draft().id}:${++lastId}`
  let close = () => {}
  let unregister = () => {}

  async function open() {
    const { id, subject = '', bodyText = '' } = store.draft()
    if (!(await takeOverDraft(id)) || store.sent.length > 0) return null
    let isOpen = true
    const environment: ComposerEnvironment = {
      db: store.db as unknown as LocalDb,
      scope: SCOPE,
      saveDraft: async draft => (store.save(draft), { ok: true }),
      async deleteDraft() {},
      onClose: () => close(),
    }
    const initial = {
      mode: 'edit-draft',
      draftId: id,
      accountId: 'work',
      subject,
      bodyText,
      to: 'ada@x.example',
    } as const
    const composer = createComposer(initial, environment, time)
    unregister = registerDraftHolder({ save: () => composer.flush(), letGo: () => close() })
    close = () => {
      isOpen = false
      unregister()
      composer.dispose()
    }
    let press: Press | undefined
    const end = (outcome: Press['outcome']) => void (press && (press.outcome = outcome))
    const held = createHeldSend(
      {
        handlers: {
          async prepare() {
            press = { text: composer.getState().values.body.text, outcome: 'open' }
            presses.push(press)
            const isReady = await composer.prepareSend()
            if (!isReady && composer.getState().issue) end('reported')
            return isReady
          },
          async dispatch(options) {
            const isSent = await composer.dispatchSend(options)
            if (isSent) end('sent')
            return isSent
          },
          cancel: composer.cancelSend,
          onHold() {},
          onRelease() {},
          onUndo: () => end('undone'),
          // A page that is being left tells nobody.
          onFailed: () => void (isOpen && composer.getState().issue && end('reported')),
        },
        holdMs: HOLD_MS,
        keys: [key],
      },
      time,
      target,
    )
    return { composer, held, isOpen: () => isOpen }
  }
  return { time, target, open, close: () => close(), vanish: () => unregister() }
}

const isNoted = (id: string) =>
  id in JSON.parse(localStorage.getItem('zenqo.compose.held-sends.v1.user.workspace') ?? '{}')

async function play(steps: readonly string[]) {
  const store = createStore(`draft-${++lastId}`)
  vi.stubGlobal('fetch', store.fetch)
  const presses: Press[] = []
  let page = createPage(store, presses)
  let place = await page.open()
  const isHolding = () => place?.held.holding() ?? false

  async function take(step: string) {
    const isIdle = place?.isOpen() && !isHolding() && place.composer.getState().stage === 'editing'
    if (step === 'open') place = (await page.open()) ?? place
    else if (step === 'edit' && isIdle) {
      const text = `words ${++lastId}`
      place!.composer.change({ body: { text, html: `<p>${text}</p>` }, prose: { text, html: '' }, untouched: null })
    } else if (step === 'send' && isIdle) {
      void place!.held.start()
      await page.time.advance(0)
    } else if (step === 'undo') place?.held.undo()
    else if (step === 'wait') await page.time.advance(3000)
    else if (step.startsWith('lose')) store.failNext(step)
    else if (step === 'sleep') page.target.dispatchEvent(new Event(SUSPEND_EVENT))
    else if (step.startsWith('phone') && !isHolding()) {
      if (step === 'phone edits') store.save({ ...store.draft(), bodyText: `phone ${++lastId}` })
      else if (store.sent.length === 0) {
        presses.push({ text: store.draft().bodyText ?? '', outcome: 'sent' })
        store.send()
      }
    } else if (step === 'quit' || step === 'crash') {
      if (step === 'quit') page.target.dispatchEvent(new Event('pagehide'))
      await page.time.advance(0)
      page.vanish()
      page = createPage(store, presses)
      place = await page.open()
    }
    if (!place?.isOpen() || place.composer.getState().stage !== 'editing') return
    if (store.sent.length > 0) place.composer.noticeSentElsewhere(false)
    else await place.composer.refresh()
  }
  for (const step of steps) await take(step)
  await page.time.advance(2 * HOLD_MS)
  page.close()
  return { sent: store.sent, presses, isNoted: isNoted(store.draft().id) }
}

test('whatever happens to a draft, it is sent once, as it stood where Send was pressed, or reported', async () => {
  onTestFinished(() => void vi.unstubAllGlobals())
  await assert(
    asyncProperty(array(constantFrom(...STEPS, ...ENDS), { maxLength: 20 }), async steps => {
      const { sent, presses, isNoted: isReportedLater } = await play(steps)
      const meant = presses.filter(({ outcome }) => outcome !== 'undone').map(({ text }) => text)
      expect(sent.length).toBeLessThan(2)
      expect(meant).toEqual(expect.arrayContaining(sent))
      for (const [index, { text, outcome }] of presses.entries()) {
        if (outcome === 'sent') expect(sent).toEqual([text])
        // What became of a later press tells that this one sent nothing.
        const isTold = sent[0] === text || presses.slice(index + 1).some(later => later.outcome !== 'open')
        if (outcome === 'open' && !isTold) expect(isReportedLater).toBe(true)
      }
    }),
    { numRuns: 60 },
  )
})

test.each(['lose the request', 'lose the response', 'lose the session'])(
  'a held mail goes out once, and without a failure, when the computer’s sleep makes it %s',
  async loss => {
    onTestFinished(() => void vi.unstubAllGlobals())
    const { sent, presses } = await play(['open', 'send', loss, 'sleep'])
    expect([sent, presses]).toMatchObject([['first'], [{ outcome: 'sent' }]])
  },
)
