import { systemTime } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useInsertionEffect, useState, useSyncExternalStore } from 'react'
import { createHeldSend, type HeldSendHandlers, holds, type SendOutcome } from './held-send.ts'

export type { HeldSendHandlers, SendOutcome }

export const UNDO_SEND_MS = 5000

/** By the keys of their drafts and threads: the sends that can be undone or are under way. */
export const useHolds = () => useSyncExternalStore(holds.subscribe, holds.getState)

/** Sends after an undo window. The handlers of the latest render are used. */
export function useHeldSend(handlers: HeldSendHandlers, holdMs = UNDO_SEND_MS, keys: readonly string[] = []) {
  const [held] = useState(() => createHeldSend({ handlers, holdMs, keys }, systemTime, window))
  useInsertionEffect(() => held.setOptions({ handlers, holdMs, keys }))
  useLifetimeEffect(held.adopt, [keys.join('\n')])
  return held as Pick<typeof held, 'start' | 'undo' | 'free' | 'holding'>
}
