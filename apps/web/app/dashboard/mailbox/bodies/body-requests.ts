import type { Time } from '@zenqo/contracts/time.ts'
import {
  BODY_PREVIEW_BYTES,
  type BodyFetchOutcome,
  type BodyRequestState,
  type ContentRow,
  VIEWPORT_BODY_BYTES,
} from '../message-content.ts'
import { messageBodyIdentityKey } from './content-queries.ts'
import { BODY_LOAD_FAILED, type BodyFetch, ENVELOPE_BYTES } from './fetch-body.ts'

const PREVIEW_CONCURRENCY = 2
const SELECTED_CONCURRENCY = 2
const MIN_ALLOWANCE_BYTES = 1536
/** A row that scrolls out and back within this time isn't fetched again after a failure or a deferral. */
const OUTCOME_TTL_MS = 60_000

interface BodyRequest extends BodyRequestState {
  /** The identity of the row that it was made for. A changed row needs another request. */
  key: string
  controller: AbortController
  /** The server has deferred it although it set no limit. */
  wasDeferredInFull: boolean
}

export interface Wanted {
  selected: ReadonlySet<string>
  /** The ids of all demands. */
  demanded: ReadonlySet<string>
}

export interface BodyRequestsOptions {
  time: Time
  fetch: (request: Pick<BodyFetch, 'row' | 'signal' | 'isSelected' | 'allowance'>) => Promise<BodyFetchOutcome>
  onChange: () => void
}

/** Decides which missing bodies are fetched, in which order and how many at a time. */
export function createBodyRequests({ time, fetch, onChange }: BodyRequestsOptions) {
  const requests = new Map<string, BodyRequest>()
  const recent = new Map<string, { key: string; outcome: BodyFetchOutcome; expiresAt: number }>()
  const retryIds = new Set<string>()
  /** A stored body without a content split is fetched for its split only once. */
  const attempted = new Set<string>()
  let budget = { remaining: VIEWPORT_BODY_BYTES }
  let selected: Wanted['selected'] = new Set()

  function isCandidate(row: ContentRow, { demanded }: Wanted): boolean {
    const isSelected = selected.has(row.id)
    if (!demanded.has(row.id) || row.pending_intent || (row.local_draft && !isSelected)) return false
    if (!row.has_body_value) return true
    // Only the content split is missing, which tells the mail from what it quotes.
    const request = requests.get(row.id)
    const isFetching = request?.outcome === null && request.key === messageBodyIdentityKey(row)
    return isSelected && !row.has_content_split && !row.local_draft && (isFetching || !attempted.has(row.id))
  }

  function stop(id: string, { key, outcome, controller }: BodyRequest) {
    controller.abort()
    requests.delete(id)
    retryIds.delete(id)
    if (outcome) recent.set(id, { key, outcome, expiresAt: time.monotonic() + OUTCOME_TTL_MS })
  }

  function takeAllowance(): BodyFetch['allowance'] {
    // What a fetch didn't use goes back to the budget that it was taken from, not to a later list's.
    const source = budget
    const taken = Math.min(BODY_PREVIEW_BYTES, source.remaining)
    source.remaining -= taken
    return {
      maxBytes: taken - ENVELOPE_BYTES,
      giveBack(receivedBytes) {
        source.remaining += Math.max(0, taken - receivedBytes)
      },
    }
  }

  function start(row: ContentRow, wasDeferredInFull: boolean) {
    const controller = new AbortController()
    const request: BodyRequest = { key: messageBodyIdentityKey(row), outcome: null, controller, wasDeferredInFull }
    const isSelected = () => selected.has(row.id)
    const allowance = isSelected() ? null : takeAllowance()
    requests.set(row.id, request)
    retryIds.delete(row.id)
    attempted.add(row.id)
    fetch({ row, signal: controller.signal, isSelected, allowance }).then(
      outcome => {
        request.wasDeferredInFull = outcome.status === 'deferred' && !allowance
        // A selected mail is fetched again after a deferral; this keeps that from going on for ever.
        const isStuck = wasDeferredInFull && request.wasDeferredInFull
        request.outcome = isStuck ? { status: 'failure', errorMessage: BODY_LOAD_FAILED } : outcome
        onChange()
      },
      // It rejects only when it was stopped, and a stopped request has no outcome.
      () => {},
    )
  }

  function hasRoom(isSelected: boolean): boolean {
    const running = [...requests].filter(([id, { outcome }]) => !outcome && selected.has(id) === isSelected).length
    if (isSelected) return running < SELECTED_CONCURRENCY
    return running < PREVIEW_CONCURRENCY && budget.remaining >= MIN_ALLOWANCE_BYTES
  }

  function serve(row: ContentRow) {
    const { id } = row
    const isSelected = selected.has(id)
    const cached = recent.get(id)
    // A mail that is opened again after a failure is fetched again.
    const isTriedAgain = isSelected && cached?.outcome.status === 'failure'
    if (!requests.has(id) && cached?.key === messageBodyIdentityKey(row) && !isTriedAgain) {
      requests.set(id, { ...cached, controller: new AbortController(), wasDeferredInFull: false })
    }
    const request = requests.get(id)
    const isDueAgain = isSelected && request?.outcome && (request.outcome.status === 'deferred' || retryIds.has(id))
    if (request && !isDueAgain) return
    if (hasRoom(isSelected)) start(row, request?.outcome?.status === 'deferred' && request.wasDeferredInFull)
  }

  return {
    /** Stops the requests that are no longer needed, and starts those that there is room for. */
    reconcile(rows: readonly ContentRow[], wanted: Wanted): ReadonlyMap<string, BodyRequestState> {
      selected = wanted.selected
      const known = new Set(rows.map(({ id }) => id))
      for (const id of attempted) if (!known.has(id)) attempted.delete(id)

      const candidates = new Map(rows.filter(row => isCandidate(row, wanted)).map(row => [row.id, row]))
      for (const [id, request] of requests) {
        const row = candidates.get(id)
        if (!row || messageBodyIdentityKey(row) !== request.key) stop(id, request)
      }
      for (const [id, { expiresAt }] of recent) if (expiresAt <= time.monotonic()) recent.delete(id)
      for (const row of rows) if (row.pending_intent) recent.delete(row.id)

      for (const row of candidates.values()) if (selected.has(row.id)) serve(row)
      for (const row of candidates.values()) if (!selected.has(row.id)) serve(row)
      return new Map([...requests].map(([id, { outcome }]) => [id, { outcome }]))
    },

    /** Another list of visible rows has its own network budget. */
    renewBudget() {
      budget = { remaining: VIEWPORT_BODY_BYTES }
    },

    retry(id: string): void {
      attempted.delete(id)
      recent.delete(id)
      if (requests.get(id)?.outcome) retryIds.add(id)
    },
  }
}
