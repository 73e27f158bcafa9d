import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time } from '@zenqo/contracts/time.ts'

/** How long a delete can be undone, and how long a failure notice stays. */
export const HISTORY_UNDO_MS = 5000

type Title = string | null

interface Rename {
  shown: string
  /** The title that the server accepted, until the list shows it. */
  saved?: string
  /** The titles that the row had before or got here. If the list shows any other, that was given elsewhere, later. */
  known: ReadonlySet<Title>
}

/** Edits that are shown before the list has them. */
export interface HistoryEditsState {
  /** The delete that can still be undone. */
  pendingId: string | null
  gone: ReadonlySet<string>
  renames: ReadonlyMap<string, Rename>
  failed: boolean
}

/** Each returns whether the server accepted the change. */
export interface HistoryServer {
  remove(id: string, keepalive: boolean): Promise<boolean>
  rename(id: string, title: string): Promise<boolean>
}

export function withHistoryEdits<Row extends { title: Title }>(
  { gone, renames }: HistoryEditsState,
  rows: readonly Row[],
  idOf: (row: Row) => string,
): Row[] {
  return rows
    .filter(row => !gone.has(idOf(row)))
    .map(row => ({ ...row, title: renames.get(idOf(row))?.shown ?? row.title }))
}

export function createHistoryEdits(server: HistoryServer, time: Time) {
  const start: HistoryEditsState = { pendingId: null, gone: new Set(), renames: new Map(), failed: false }
  const { getState, setState, subscribe } = createObservable(start)
  let listedTitles = new Map<string, Title>()
  let undoTimer: { cancel(): void } | undefined
  let noticeTimer: { cancel(): void } | undefined

  const update = (change: Partial<HistoryEditsState>) => setState({ ...getState(), ...change })
  const restore = (id: string) => update({ gone: new Set([...getState().gone].filter(each => each !== id)) })

  function setRename(id: string, rename: Rename | null) {
    const renames = new Map(getState().renames)
    if (rename) renames.set(id, rename)
    else renames.delete(id)
    update({ renames })
  }

  function reportFailure() {
    noticeTimer?.cancel()
    noticeTimer = time.after(HISTORY_UNDO_MS, () => update({ failed: false }))
    update({ failed: true })
  }

  function takePending(): string | null {
    const { pendingId } = getState()
    undoTimer?.cancel()
    if (pendingId) update({ pendingId: null })
    return pendingId
  }

  async function commit(keepalive = false) {
    const id = takePending()
    if (!id) return
    const isRemoved = await server.remove(id, keepalive)
    if (isRemoved) return
    restore(id)
    reportFailure()
  }

  /** Drops each accepted title that the list now shows, or has overtaken. */
  function settleRenames() {
    for (const [id, { saved, shown, known }] of getState().renames) {
      const listed = listedTitles.get(id)
      if (saved === undefined || listed === undefined) continue
      const isListOutdated = listed !== saved && known.has(listed)
      if (isListOutdated) continue
      // Another title shows while a newer rename waits for the server.
      setRename(id, shown === saved ? null : { shown, known })
    }
  }

  return {
    getState,
    subscribe,
    /** Sends the held delete now, in a request that outlives the page. */
    flush: () => void commit(true),
    remove(id: string) {
      void commit()
      undoTimer = time.after(HISTORY_UNDO_MS, () => void commit())
      update({ pendingId: id, gone: new Set(getState().gone).add(id), failed: false })
    },
    undo() {
      const id = takePending()
      if (id) restore(id)
    },
    async rename(id: string, title: string) {
      const earlier = getState().renames.get(id)
      const known = new Set([...(earlier?.known ?? []), listedTitles.get(id) ?? null, title])
      setRename(id, { ...earlier, shown: title, known })
      update({ failed: false })

      const isAccepted = await server.rename(id, title)
      const current = getState().renames.get(id)
      if (!isAccepted) reportFailure()
      if (!current) return
      if (isAccepted) setRename(id, { ...current, saved: title })
      else if (current.shown === title) setRename(id, current.saved ? { ...current, shown: current.saved } : null)
      settleRenames()
    },
    listed(rows: readonly { id: string; title: Title }[]) {
      listedTitles = new Map(rows.map(row => [row.id, row.title]))
      settleRenames()
    },
  }
}
