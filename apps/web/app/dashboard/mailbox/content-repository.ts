import { type Stop, systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { createBodyRequests } from './bodies/body-requests.ts'
import { createContentReader } from './bodies/content-reader.ts'
import { fetchAndInstall } from './bodies/fetch-body.ts'
import { reuseUnchanged, withinPreviewBudget } from './bodies/retained-rows.ts'
import {
  type BodyPriority,
  CONTENT_ROW_LIMIT,
  type ContentSnapshot,
  EMPTY_CONTENT,
  VIEWPORT_BODY_ROWS,
} from './message-content.ts'

/** So many of the mails that were opened last stay in memory. */
const OPENED_LIMIT = 2
const TOO_MANY = 'Too many open message bodies.'

export interface BodyDemand {
  update(ids: readonly string[]): void
  close(): void
}

/** The one place that reads stored bodies into memory and fetches missing ones. Screens tell it what they need. */
export interface ContentRepository {
  watch(ids: readonly string[], priority: BodyPriority): BodyDemand
  retry(id: string): void
  getSnapshot(): ContentSnapshot
  subscribe(listener: () => void): Stop
  dispose(): void
}

const distinct = (ids: readonly string[]) => [...new Set(ids)]

/** It serves one admission of the database; once that has lapsed, it shows nothing and does nothing. */
export function createContentRepository(
  db: AdmittedDb,
  scope: AccountScope,
  time: Time = systemTime,
): ContentRepository {
  const { epoch } = db.admission
  const demands = new Set<{ ids: readonly string[]; priority: BodyPriority }>()
  const listeners = new Set<() => void>()
  let content: Omit<ContentSnapshot, 'requests'> = EMPTY_CONTENT
  let snapshot = EMPTY_CONTENT
  let opened: readonly string[] = []
  /** The last visible rows. They stay in memory while a mail is open over their list. */
  let viewport: readonly string[] = []
  let previewKey = ''
  let isScheduled = false
  let isDisposed = false

  const isCurrent = () => !isDisposed && db.admission.accessState === 'active' && db.admission.epoch === epoch

  const reader = createContentReader(db, scope, {
    onRows: (rows, ids) => setContent({ rows: reuseUnchanged(rows, content.rows), covered: new Set(ids), error: null }),
    onError: error => setContent({ ...EMPTY_CONTENT, error }),
  })
  const requests = createBodyRequests({
    time,
    fetch: request => fetchAndInstall({ ...request, db, scope, time, refreshContent: reader.refresh }),
    onChange: schedule,
  })

  /** Runs the pass at once, so that a fetch whose row has changed is stopped before it can report a failure. */
  function setContent(next: typeof content) {
    content = next
    runPass()
  }

  function publish(next: ContentSnapshot) {
    snapshot = next
    for (const listener of listeners) listener()
  }

  function schedule() {
    if (isScheduled || isDisposed) return
    isScheduled = true
    queueMicrotask(() => {
      isScheduled = false
      runPass()
    })
  }

  function runPass() {
    if (!isCurrent()) return dispose()
    const selected = distinct([...demands].flatMap(({ ids, priority }) => (priority === 'preview' ? [] : ids)))
    const visible = distinct([...demands].flatMap(({ ids, priority }) => (priority === 'preview' ? ids : [])))
    const previews = visible.slice(0, VIEWPORT_BODY_ROWS)
    if (previews.length > 0) viewport = previews
    if (previews.join() !== previewKey) requests.renewBudget()
    previewKey = previews.join()

    const kept = new Set([...selected, ...viewport, ...opened])
    if (kept.size > CONTENT_ROW_LIMIT) return publish({ ...EMPTY_CONTENT, error: new Error(TOO_MANY) })
    const isActive = selected.length > 0 || previews.length > 0
    const rows = content.rows.filter(({ id }) => kept.has(id))
    content = {
      rows: isActive ? rows : withinPreviewBudget(rows, opened),
      covered: new Set([...content.covered].filter(id => kept.has(id))),
      error: isActive ? content.error : null,
    }
    if (isActive) reader.want([...kept].sort(), distinct([...selected, ...opened]).sort())
    else reader.want([], [])
    const wanted = { selected: new Set(selected), demanded: new Set([...selected, ...previews]) }
    publish({ ...content, requests: requests.reconcile(content.rows, wanted) })
  }

  function dispose() {
    if (isDisposed) return
    isDisposed = true
    demands.clear()
    content = snapshot = EMPTY_CONTENT
    reader.want([], [])
    requests.reconcile([], { selected: new Set(), demanded: new Set() })
    // Deferred, because a repository is replaced during a render.
    queueMicrotask(() => publish(EMPTY_CONTENT))
  }

  return {
    watch(firstIds, priority) {
      const demand = { ids: [] as readonly string[], priority }
      function update(ids: readonly string[]) {
        if (priority === 'opened') opened = distinct([...ids, ...opened]).slice(0, OPENED_LIMIT)
        demand.ids = ids
        schedule()
      }
      demands.add(demand)
      update(firstIds)
      return {
        update,
        close() {
          demands.delete(demand)
          schedule()
        },
      }
    },
    retry(id) {
      requests.retry(id)
      schedule()
      void reader.refresh()
    },
    getSnapshot: () => (isCurrent() ? snapshot : EMPTY_CONTENT),
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    dispose,
  }
}

const repositories = new WeakMap<AdmittedDb, { key: string; repository: ContentRepository }>()

/** The repository of a database's current admission. That of an earlier one is disposed. */
export function contentRepositoryFor(db: AdmittedDb, { userId, workspaceId }: AccountScope): ContentRepository {
  const key = JSON.stringify([userId, workspaceId, db.admission.epoch])
  const known = repositories.get(db)
  if (known?.key === key) return known.repository
  known?.repository.dispose()
  const repository = createContentRepository(db, { userId, workspaceId })
  repositories.set(db, { key, repository })
  return repository
}
