import type { Time } from '@zenqo/contracts/time.ts'
import type { LookChoice, MailLook, RawMail, Scheme } from '../mail-look.ts'
import { type PaintedMail, paintMail, readingCopyOfProbe } from '../painting/paint-mail.ts'
import { type MailSource, mailSource, measureSteps } from './decide-look.ts'
import type { Steps } from './design-test.ts'
import { keep, type LookMemory } from './look-memory.ts'

const READY_LIMIT = 48
/** How long a decision may take while the user waits for the mail. */
const LOOK_BUDGET_MS = 1500

/** The documents leave `cid:` images unresolved, so every view of the mail can share them. */
interface ReadyEntry {
  source: MailSource
  documents: Map<string, PaintedMail>
}

export type ReadyCache = ReturnType<typeof createReadyCache>

const readyKey = ({ html, text, contentSplit }: RawMail) =>
  `${html ?? ''}\0${text ?? ''}\0${JSON.stringify(contentSplit ?? null)}`
const documentKey = (scheme: Scheme, look: MailLook, showQuoted: boolean) => `${scheme}:${look}:${showQuoted}`

function documentFor({ source, documents }: ReadyEntry, scheme: Scheme, look: MailLook, showQuoted: boolean) {
  const key = documentKey(scheme, look, showQuoted)
  const cached = documents.get(key)
  if (cached) return cached
  // The copy that was painted to decide the look is the light document, but for its blocked images.
  const painted =
    source.probe && look === 'light' && !showQuoted
      ? readingCopyOfProbe(source.probe)
      : paintMail(source.clean(), { look, scheme, showQuoted })
  source.probe = null
  documents.set(key, painted)
  return painted
}

function runToEnd<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
  }
}

/** The painted documents of the mails that were shown or prepared last. */
export function createReadyCache(memory: LookMemory, time: Time) {
  const entries = new Map<string, ReadyEntry>()

  function readyEntry(raw: RawMail): ReadyEntry {
    const key = readyKey(raw)
    const entry = entries.get(key) ?? { source: mailSource(raw), documents: new Map() }
    keep(entries, key, entry, READY_LIMIT)
    return entry
  }

  function* decideSteps(source: MailSource, scheme: Scheme, host: Document, budgetMs: number): Steps<MailLook> {
    const remembered = () => memory.rememberedMailLook(source.raw, scheme)
    const known = remembered()
    if (known) return known
    const deadline = time.monotonic() + budgetMs
    const { look, fellBack } = yield* measureSteps(source, host, () => time.monotonic() > deadline)
    // The user may have opened the mail during a pause, and its dark rendering may have been rejected since.
    if (!fellBack && !remembered()) memory.rememberMailLook(source.raw, scheme, look)
    return remembered() ?? look
  }

  const decideLookOf = (source: MailSource, scheme: Scheme, host: Document, budgetMs = LOOK_BUDGET_MS) =>
    runToEnd(decideSteps(source, scheme, host, budgetMs))

  return {
    /** Returns a document only if it takes no work. */
    peekReadyMail(raw: RawMail, scheme: Scheme, choice: LookChoice, showQuoted: boolean): PaintedMail | null {
      const look = choice === 'auto' ? memory.rememberedMailLook(raw, scheme) : choice
      return (look && entries.get(readyKey(raw))?.documents.get(documentKey(scheme, look, showQuoted))) ?? null
    },

    /** Decides and paints as needed, without yielding. */
    readyMail(raw: RawMail, scheme: Scheme, choice: LookChoice, showQuoted: boolean, host: Document): PaintedMail {
      const entry = readyEntry(raw)
      const look = choice === 'auto' ? decideLookOf(entry.source, scheme, host) : choice
      return documentFor(entry, scheme, look, showQuoted)
    },

    /** The same work in small steps and without a time budget. */
    *prepareSteps(raw: RawMail, scheme: Scheme, host: Document): Steps<void> {
      const entry = readyEntry(raw)
      const look = yield* decideSteps(entry.source, scheme, host, Infinity)
      yield
      documentFor(entry, scheme, look, false)
    },
  }
}
