import { isSameJson } from '@zenqo/contracts/json.ts'
import {
  ownerProfileDraft,
  ownerProfileSaveSchema,
  ownerProfileSchema,
  type OwnerProfile,
  type OwnerProfileDraft,
} from '@zenqo/contracts/owner-profile.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { isRefusal, ServerError } from '@zenqo/hooks/server/server-error.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useRef, useState } from 'react'
import { announceSelfIdentity } from '../shell-signals/signals.ts'

const DETAILS_PATH = '/api/identity/profile/details'
const LOAD_TIMEOUT_MS = 15_000

const COPY = {
  loadFailed: 'Your personal details could not be loaded. Try again.',
  invalid: 'Check your details.',
  offline: 'Reconnect to save. Your draft is still here.',
  stale: 'Your personal details changed. Load the latest version before saving.',
  refused: 'Your details were not saved. Your draft is still here. Try again.',
  unreadable: 'Could not confirm this save. Your draft is still here.',
  unconfirmed: 'Could not confirm this save. Your draft is still here. Try again.',
}

interface State {
  profile: OwnerProfile | null
  draft: OwnerProfileDraft | null
  error: string | null
  busy: boolean
  /** The server has a newer revision: nothing is saved until it is loaded. */
  stale: boolean
}

const loaded = (profile: OwnerProfile) => ({ profile, draft: ownerProfileDraft(profile), stale: false })

function saveFailure(error: unknown): Pick<State, 'error' | 'stale'> {
  if (!(error instanceof ServerError)) return { error: COPY.unconfirmed, stale: false }
  if (error.status === 409) return { error: COPY.stale, stale: true }
  if (error.body === null) return { error: COPY.unconfirmed, stale: false }
  return { error: error.kind === 'refused' ? COPY.refused : COPY.unreadable, stale: false }
}

/** The user's own details with an editable draft. Draft and running save outlast hiding the view. */
export function useOwnerProfile(scope: AccountScope) {
  const [state, setState] = useState<State>({ profile: null, draft: null, error: null, busy: false, stale: false })
  const update = (changes: Partial<State>) => setState(current => ({ ...current, ...changes }))
  const [reloads, setReloads] = useState(0)
  /** Lasts from one load to the next. A queued save may run an earlier render's `save`, so its guards live here. */
  const session = useRef<{ signal: AbortSignal; isSaving: boolean; isStale: boolean } | null>(null)

  useLifetimeEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    const own = { signal, isSaving: false, isStale: state.stale }
    session.current = own
    update({ error: null, busy: false })
    callServer(DETAILS_PATH, { scope, signal, timeoutMs: LOAD_TIMEOUT_MS, schema: ownerProfileSchema }).then(
      profile => {
        if (signal.aborted) return
        own.isStale = false
        update(loaded(profile))
      },
      () => {
        if (!signal.aborted) update({ error: COPY.loadFailed })
      },
    )
    return () => controller.abort()
  }, [scope.userId, scope.workspaceId, reloads])

  async function patch(body: OwnerProfileDraft, signal: AbortSignal): Promise<OwnerProfile> {
    const request = { scope, signal, schema: ownerProfileSchema }
    try {
      return await callServer(DETAILS_PATH, { ...request, method: 'PATCH', body })
    } catch (error) {
      if (isRefusal(error)) throw error
      // Perhaps only the answer was lost.
      const current = await callServer(DETAILS_PATH, { ...request, timeoutMs: LOAD_TIMEOUT_MS }).catch(() => null)
      const { expectedRevision } = body
      if (current && isSameJson({ ...ownerProfileDraft(current), expectedRevision }, body)) return current
      throw error
    }
  }

  /** Returns the saved profile, or null when nothing was saved. */
  async function save(next = state.draft): Promise<OwnerProfile | null> {
    const own = session.current
    if (!own || own.signal.aborted || own.isSaving || own.isStale) return null
    const { data: body, error } = ownerProfileSaveSchema.safeParse(next)
    if (!body || !navigator.onLine) {
      update({ error: body ? COPY.offline : (error.issues[0]?.message ?? COPY.invalid) })
      return null
    }
    const { signal } = own
    own.isSaving = true
    update({ busy: true, error: null })
    try {
      const profile = await patch(body, signal)
      signal.throwIfAborted()
      update({ ...loaded(profile), busy: false })
      announceSelfIdentity()
      return profile
    } catch (error) {
      const failure = saveFailure(error)
      own.isStale = failure.stale
      if (!signal.aborted) update({ ...failure, busy: false })
      return null
    } finally {
      own.isSaving = false
    }
  }

  const { profile, draft } = state
  return {
    ...state,
    dirty: profile !== null && !isSameJson(draft, ownerProfileDraft(profile)),
    setDraft: (draft: OwnerProfileDraft) => update({ draft }),
    discard() {
      if (profile) update({ draft: ownerProfileDraft(profile) })
    },
    load() {
      if (!session.current?.isSaving) setReloads(count => count + 1)
    },
    save,
  }
}
