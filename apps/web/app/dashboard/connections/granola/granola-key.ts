/*
 * Reads, saves and removes the user's Granola key through one endpoint, and puts its state into
 * words. A read on mount, and again for another scope, fills `state`. Saving and removing clear
 * the old error, set `running` while they work and call `onChanged` only once the change counts as
 * done. Where the answer may have been lost, they read the state again before they report an
 * error.
 */
import { granolaKeySchema, type GranolaKeyState } from '@zenqo/contracts/settings/integrations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorField, isRefusal } from '@zenqo/hooks/server/server-error.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useState } from 'react'
import { z } from 'zod'
import { succeeded } from '../store/succeeded.ts'

const KEY_PATH = '/api/connections/granola/key'
export const KEY_PREFIX = 'grn_'

const NO_KEY_COPY =
  'Instant notes: paste a personal Granola API key (Business and Enterprise plans). Without a key, Qiro reads your notes through your Granola sign-in after each meeting.'
const AUTH_EXPIRED_COPY = 'Your Granola key stopped working. Paste a new one to keep instant notes.'
const PAUSED_COPY = 'Instant notes are paused. Paste your key again to resume.'
const FALLBACK_ERROR = 'The key could not be saved. Try again.'
const REMOVE_ERROR = 'The key could not be removed. Try again.'
/**
 * Null is allowed as a key type so that a failure without a code can be looked up directly; it
 * finds nothing and gets the fallback text.
 */
const SAVE_ERRORS = new Map<string | null, string>([
  ['KEY_REJECTED', 'Granola did not accept that key. Check it and paste it again.'],
  ['PLAN_UNSUPPORTED', 'Personal API keys need a Granola Business or Enterprise plan.'],
  ['GRANOLA_UNAVAILABLE', 'Granola did not answer. Try again in a minute.'],
  ['VALIDATION', `That does not look like a Granola API key. It starts with ${KEY_PREFIX}.`],
])

/** A body with a `code` is a failure, whatever its status. */
const savedKeySchema = granolaKeySchema.extend({ code: z.never().optional() })

/**
 * A key can be connected and still not work, so `connected` alone is not enough.
 */
const isWorking = (key: GranolaKeyState | null) =>
  key !== null && key.connected && key.status !== 'auth_expired' && key.status !== 'error'

/**
 * The order matters: without a key the status is ignored, and a failed status hides the count of
 * notes. A count of 1 gives "1 note", while 0 gives "0 notes".
 */
export function statusLine({ connected, status, webhook, notesRead }: GranolaKeyState): string {
  if (!connected) return NO_KEY_COPY
  if (status === 'auth_expired') return AUTH_EXPIRED_COPY
  if (status === 'error') return PAUSED_COPY
  const read = `Qiro has read ${notesRead} ${notesRead === 1 ? 'note' : 'notes'}.`
  if (webhook === 'on') return `Instant notes are on. ${read}`
  return `Your key is saved. Qiro checks Granola for new notes every 15 minutes. ${read}`
}

export function useGranolaKey(onChanged: () => void) {
  const scope = useDashboardScope()
  const [state, setState] = useState<GranolaKeyState | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [running, setRunning] = useState(false)

  // Shared by the first read and by the reads after a failed save or a removal; only the first
  // passes a signal.
  const load = (signal?: AbortSignal) => callServer(KEY_PATH, { scope, signal, schema: granolaKeySchema })
  useLifetimeEffect(() => {
    const controller = new AbortController()
    load(controller.signal).then(setState, (failure: unknown) => {
      // An abort or a refusal leaves the state as it was. Other failures clear it, and the panel
      // then shows nothing.
      if (!controller.signal.aborted && !isRefusal(failure)) setState(null)
    })
    return () => controller.abort()
  }, [scope])

  async function save(apiKey: string) {
    setRunning(true)
    setError(null)
    try {
      // A body with a `code` fails this schema, so it reaches the catch below and is never stored
      // as a key state.
      setState(await callServer(KEY_PATH, { scope, body: { apiKey }, schema: savedKeySchema }))
      onChanged()
    } catch (failure) {
      // A code means that the server has answered and refused, so there is nothing to read again.
      // Without one, the outcome is unknown.
      const code = errorField(failure, 'code')
      const current = code ? null : await load().catch(() => null)
      // Perhaps only the answer was lost. That the new key was saved can be seen only if no key worked before.
      if (isWorking(current) && !isWorking(state)) {
        setState(current)
        onChanged()
      } else setError(SAVE_ERRORS.get(code) ?? FALLBACK_ERROR)
    }
    setRunning(false)
  }

  async function remove(): Promise<boolean> {
    setRunning(true)
    setError(null)
    const isAnswered = await succeeded(callServer(KEY_PATH, { scope, method: 'DELETE' }))
    // Read after a success too, since the new state comes from here. A failed read gives null,
    // which does not count as proof that the key is gone.
    const current = await load().catch(() => null)
    // Without an answer the key may still be gone.
    const isRemoved = isAnswered || current?.connected === false
    if (isRemoved) {
      setState(current)
      onChanged()
    } else setError(REMOVE_ERROR)
    setRunning(false)
    // The panel closes its question on true and leaves it open on false, so the user can try
    // again.
    return isRemoved
  }

  return { state, error, running, save, remove }
}
