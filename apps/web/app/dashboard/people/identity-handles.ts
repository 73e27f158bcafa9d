/*
 * Reads and corrects whom the server takes a sender's handle for, and archives contacts. Reads go
 * through the query cache, under a key made of the account, the channel and the normalized value.
 * Writes go through one helper that turns thrown errors into a result, so callers branch on `kind`
 * instead of catching. A handle write then invalidates that handle's cached view, so panels
 * showing it read the new answer.
 */
import type { QueryClient } from '@tanstack/react-query'
import {
  type ArchiveAction,
  ArchiveResultSchema,
  type ComparisonDecision,
  type Handle,
  type HandleCorrection,
  type IdentityCandidate,
  IdentityCorrectionResultSchema,
  IdentityHandleViewSchema,
  normalizeHandleValue,
} from '@zenqo/contracts/identity-handles.ts'
import { callServer, type ResponseSchema } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { withQuery } from '../navigation/addresses.ts'

const HANDLE_PATH = '/api/identity/handle'
const READ_TIMEOUT_MS = 15_000
const WRITE_TIMEOUT_MS = 30_000
const HANDLE_VIEW_TTL_MS = 60_000

export type WriteFailure = 'unauthorized' | 'conflict' | 'failed'
export type WriteResult<Value> = { kind: 'ok'; result: Value } | { kind: WriteFailure }

/**
 * User and workspace are part of the key, so accounts never share an answer. The value is
 * normalized here as in the request, so spellings that normalize alike share one entry.
 * `invalidateHandles` matches on the first element alone, which therefore has to stay first.
 */
const handleKey = ({ userId, workspaceId }: AccountScope, handle: Handle) =>
  ['identity-handle', userId, workspaceId, handle.channel, normalizeHandleValue(handle)] as const

/** Whom the server takes a handle for. Panels share one request, and its answer for a minute. */
export const handleViewOptions = (scope: AccountScope, handle: Handle) => ({
  queryKey: handleKey(scope, handle),
  queryFn: () =>
    callServer(withQuery(HANDLE_PATH, { channel: handle.channel, value: normalizeHandleValue(handle) }), {
      scope,
      schema: IdentityHandleViewSchema,
      timeoutMs: READ_TIMEOUT_MS,
    }),
  staleTime: HANDLE_VIEW_TTL_MS,
})

/** Has every panel that shows the handle read it again. */
export const invalidateHandle = (cache: QueryClient, scope: AccountScope, handle: Handle): void =>
  void cache.invalidateQueries({ queryKey: handleKey(scope, handle) })

/** To call once a contact's addresses may have changed: each can belong to another contact now. */
export const invalidateHandles = (cache: QueryClient): void =>
  void cache.invalidateQueries({ queryKey: ['identity-handle'] })

async function postJson<Value>(
  path: string,
  scope: AccountScope,
  body: unknown,
  schema: ResponseSchema<Value>,
): Promise<WriteResult<Value>> {
  try {
    return { kind: 'ok', result: await callServer(path, { scope, body, schema, timeoutMs: WRITE_TIMEOUT_MS }) }
  } catch (error) {
    // 401 and 409 keep their own kinds because the server did answer. Everything else, a timeout
    // included, becomes `failed`, which leaves open whether the write took effect.
    if (errorStatus(error) === 401) return { kind: 'unauthorized' }
    return { kind: errorStatus(error) === 409 ? 'conflict' : 'failed' }
  }
}

async function decide(cache: QueryClient, scope: AccountScope, path: string, body: unknown, handle: Handle) {
  const outcome = await postJson(path, scope, body, IdentityCorrectionResultSchema)
  // A conflict invalidates as well: the server holds something other than what the panel shows,
  // and the conflict message promises the latest.
  if (outcome.kind === 'ok' || outcome.kind === 'conflict') invalidateHandle(cache, scope, handle)
  return outcome
}

export const correctHandle = (cache: QueryClient, scope: AccountScope, correction: HandleCorrection) =>
  decide(cache, scope, HANDLE_PATH, correction, correction)

export async function decideComparison(
  cache: QueryClient,
  scope: AccountScope,
  decision: ComparisonDecision,
  handle: Handle,
): Promise<WriteResult<{ revision: string }>> {
  const outcome = await decide(cache, scope, '/api/identity/review', decision, handle)
  // Only `failed` is ambiguous. The view is then fetched with a stale time of 0, since an answer
  // cached before the write would prove nothing. If that read fails too, the outcome stays
  // `failed`.
  if (outcome.kind !== 'failed') return outcome
  // Perhaps only the answer was lost.
  const view = await cache.fetchQuery({ ...handleViewOptions(scope, handle), staleTime: 0 }).catch(() => null)
  // For `same`, the view must also name the chosen contact: deciding on c1 while the view says c2
  // stays `failed`. For other actions, a decision by the user is enough.
  const isDecided = view?.decidedBy === 'you' && (decision.action !== 'same' || view.contactId === decision.contactId)
  return isDecided ? { kind: 'ok', result: view } : outcome
}

/**
 * Posts at most twice, and the second outcome is final whatever it is. Conflicts and expired
 * sign-ins are not repeated.
 */
export async function setContactArchive(scope: AccountScope, contactId: string, action: ArchiveAction) {
  const post = () => postJson('/api/identity/archive', scope, { contactId, action }, ArchiveResultSchema)
  const outcome = await post()
  // Perhaps only the answer was lost, and a repetition changes nothing.
  return outcome.kind === 'failed' ? post() : outcome
}

const FAILURE_MESSAGES: Record<WriteFailure, string> = {
  conflict: 'This sender changed. Showing the latest.',
  unauthorized: 'Sign in again to save this correction.',
  failed: 'Could not save this correction. Try again.',
}
export const correctionFailureMessage = (kind: WriteFailure): string => FAILURE_MESSAGES[kind]

export const candidateName = ({ fullName }: Pick<IdentityCandidate, 'fullName'>): string =>
  fullName?.trim() || 'Saved contact'

export const candidateSubtitle = ({ title, company }: Pick<IdentityCandidate, 'title' | 'company'>): string | null =>
  [title, company].filter(Boolean).join(' · ') || null
