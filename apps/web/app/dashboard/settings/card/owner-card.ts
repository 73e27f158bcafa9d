import { cardSaveSchema, ownerCardSchema, type CardSave, type OwnerCard } from '@zenqo/contracts/owner-card.ts'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import { isRefusal } from '@zenqo/hooks/server/server-error.ts'
import { problemOf } from '../store/problem.ts'
import { untilAnswered } from '../store/until-answered.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'

export const CARD_PATH = '/api/identity/card'
export const CARD_READ_TIMEOUT_MS = 15_000

const CARD_SAVE_FAILED = 'Your card was not saved. Try again.'
const COPY = {
  loadRefused: 'Your card could not be loaded. Complete your LinkedIn profile or try again.',
  loadFailed: 'Your card could not be loaded. Try again.',
  invalid: 'Check your card details.',
  unconfirmed: 'Your card was not saved. Your draft is still here.',
}

export type CardChange = Partial<Omit<CardSave, 'expectedRevision' | 'title'>>

export interface OwnerCardState {
  /** As the server last confirmed it. */
  card: OwnerCard | null
  /** Shown over the card while their saves wait or run. */
  changes: CardChange
  error: string | null
  /** The server has a newer revision: nothing is saved until it is loaded. */
  stale: boolean
}

function cardPayload(source: OwnerCard) {
  const { expectedRevision, handle, published, email, phone, discloseEmail, disclosePhone, phoneChannels } = source
  const body = { expectedRevision, handle, published, email, phone, discloseEmail, disclosePhone, phoneChannels }
  return cardSaveSchema.safeParse(body)
}

const includesChange = (card: OwnerCard, change: CardChange) =>
  JSON.stringify(cardPayload({ ...card, ...change }).data) === JSON.stringify(cardPayload(card).data)

function saveFailure(error: unknown): Pick<OwnerCardState, 'error' | 'stale'> {
  const problem = problemOf(error)
  if (problem) return { error: problem.message, stale: problem.code === 'stale_revision' }
  return { error: isRefusal(error) && error.body !== null ? CARD_SAVE_FAILED : COPY.unconfirmed, stale: false }
}

export function createOwnerCard({ call, lifetime }: StoreContext) {
  const { update, ...store } = createViewState<OwnerCardState>({ card: null, changes: {}, error: null, stale: false })
  /** Saves run one at a time, so that each names the revision that the one before returned. */
  const { run: enqueue } = createExclusiveSection()
  const nextSignal = supersedingSignals(lifetime)
  /** A reload aborts the saves that began under the load before. */
  let loadSignal = lifetime
  let unfinishedSaves = 0

  const readCard = (signal: AbortSignal) =>
    call(CARD_PATH, { signal, timeoutMs: CARD_READ_TIMEOUT_MS, schema: ownerCardSchema })

  async function load() {
    const signal = nextSignal()
    loadSignal = signal
    try {
      const card = await readCard(signal)
      if (!signal.aborted) update({ card, stale: false, error: null })
    } catch (error) {
      if (!signal.aborted) update({ error: isRefusal(error) ? COPY.loadRefused : COPY.loadFailed })
    }
  }

  async function putCard(change: CardChange, signal: AbortSignal): Promise<boolean> {
    const { card, stale } = store.getState()
    if (!card || stale || signal.aborted) return false
    const { data: body, error } = cardPayload({ ...card, ...change })
    if (!body) {
      update({ changes: {}, error: error.issues[0]?.message ?? COPY.invalid })
      return false
    }
    try {
      const saved = await call(CARD_PATH, { method: 'PUT', body, signal, schema: ownerCardSchema })
      signal.throwIfAborted()
      update({ card: saved })
      return true
    } catch (error) {
      // Without an answer the card may still be saved, and the switches must not say otherwise.
      const current = isRefusal(error) ? null : await untilAnswered(() => readCard(signal))
      if (signal.aborted) return false
      if (current) update({ card: current })
      if (current && includesChange(current, change)) return true
      update({ changes: {}, ...saveFailure(error) })
      return false
    }
  }

  /** Shows the change at once, and returns whether it was saved. */
  async function saveCard(change: CardChange): Promise<boolean> {
    const { changes, stale } = store.getState()
    const signal = loadSignal
    if (stale || signal.aborted) return false
    update({ changes: { ...changes, ...change }, error: null })
    unfinishedSaves += 1
    const isSaved = await enqueue(() => putCard(change, signal))
    unfinishedSaves -= 1
    if (unfinishedSaves === 0) update({ changes: {} })
    return isSaved
  }

  return { ...store, load, saveCard, enqueue, setError: (error: string | null) => update({ error }) }
}
export type OwnerCardStore = ReturnType<typeof createOwnerCard>
