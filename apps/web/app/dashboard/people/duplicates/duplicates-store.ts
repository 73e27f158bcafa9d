import type { ArchiveAction, ComparisonDecision, Handle, HandleCorrection } from '@zenqo/contracts/identity-handles.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { WriteFailure, WriteResult } from '../identity-handles.ts'
import type { Candidate, DuplicateItem } from './duplicate-items.ts'

export type Decision = 'same' | 'different' | 'archive'

export interface DuplicatesState {
  /** Review items (by `reviewKey`) and contacts (by id) that are decided, but that replication hasn't removed yet. */
  hidden: ReadonlySet<string>
  /** The chosen contact of each review item. */
  picks: ReadonlyMap<string, string>
  status: { text: string; undo: () => Promise<void> } | null
  busy: boolean
}

export interface ReviewServer {
  decide(decision: ComparisonDecision, handle: Handle): Promise<WriteResult<{ revision: string }>>
  correct(correction: HandleCorrection): Promise<WriteResult<unknown>>
  archive(contactId: string, action: ArchiveAction): Promise<WriteResult<unknown>>
}

/** Includes the revision: an item that the server reopened must show, even if the list never saw it closed. */
export const reviewKey = ({ id, revision }: DuplicateItem) => `${id}@${revision}`

export const pickedCandidate = ({ id, candidates }: DuplicateItem, picks: DuplicatesState['picks']) =>
  candidates.find(candidate => candidate.id === picks.get(id)) ?? candidates[0]

function decisionText(decision: Decision, { name }: Candidate): string {
  if (decision === 'same') return `Merged into ${name}.`
  return decision === 'different' ? 'Marked as a different person.' : 'Archived. Find it in Archive.'
}

export type DuplicatesStore = ReturnType<typeof createDuplicatesStore>

/** Sends one decision or restore at a time. Its row is hidden at once, and comes back when the server refuses. */
export function createDuplicatesStore(server: ReviewServer, onFailure: (kind: WriteFailure) => void) {
  const { getState, subscribe, setState } = createObservable<DuplicatesState>({
    hidden: new Set(),
    picks: new Map(),
    status: null,
    busy: false,
  })
  const update = (changes: Partial<DuplicatesState>) => setState({ ...getState(), ...changes })
  const hiddenWhere = (keep: (id: string) => boolean) => new Set([...getState().hidden].filter(keep))
  const show = (id: string) => update({ hidden: hiddenWhere(other => other !== id) })

  async function sendHiding<Value>(id: string, send: () => Promise<WriteResult<Value>>): Promise<Value | null> {
    if (getState().busy) return null
    update({ hidden: new Set(getState().hidden).add(id), busy: true, status: null })
    const outcome = await send()
    update({ busy: false })
    if (outcome.kind === 'ok') return outcome.result
    show(id)
    onFailure(outcome.kind)
    return null
  }

  function offerUndo(key: string, text: string, send: () => Promise<WriteResult<unknown>>) {
    let isUndoing = false
    async function undo() {
      // A second click would quote a revision that the first has used up.
      if (isUndoing) return
      isUndoing = true
      const { kind } = await send()
      isUndoing = false
      if (kind !== 'ok') return onFailure(kind)
      show(key)
      if (getState().status?.undo === undo) update({ status: null })
    }
    update({ status: { text, undo } })
  }

  return {
    getState,
    subscribe,
    pickCandidate: (itemId: string, contactId: string) =>
      update({ picks: new Map(getState().picks).set(itemId, contactId) }),
    clearStatus() {
      if (getState().status) update({ status: null })
    },
    forgetHidden(present: readonly string[]) {
      const hidden = hiddenWhere(id => present.includes(id))
      if (hidden.size < getState().hidden.size) update({ hidden })
    },
    async decideDuplicate(item: DuplicateItem, action: Decision) {
      const candidate = pickedCandidate(item, getState().picks)
      if (!candidate) return
      const handle = { channel: item.channel, value: item.identifier }
      const contact = action === 'different' ? {} : { contactId: candidate.id }
      const decision = { clusterId: item.id, expectedClusterRevision: item.revision, action, ...contact }
      const result = await sendHiding(reviewKey(item), () => server.decide(decision, handle))
      if (!result) return
      offerUndo(reviewKey(item), decisionText(action, candidate), () =>
        action === 'archive'
          ? server.archive(candidate.id, 'restore')
          : server.correct({ ...handle, action: 'undo', expectedRevision: result.revision }),
      )
    },
    async restoreArchived(contactId: string) {
      await sendHiding(contactId, () => server.archive(contactId, 'restore'))
    },
  }
}
