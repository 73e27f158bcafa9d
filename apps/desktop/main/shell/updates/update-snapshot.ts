import type { DesktopUpdateState } from '@zenqo/contracts/desktop/update-state.ts'

/** Where the search for a newer version stands. */
export type UpdateSnapshot =
  | { readonly phase: 'idle' | 'checking' | 'error'; readonly version: null }
  | {
      readonly phase: 'downloading'
      readonly version: string
      /** A whole number from 0 to 100; absent until some has arrived. */
      readonly downloadPercent?: number
    }
  | { readonly phase: 'ready'; readonly version: string }

export type UpdateEvent =
  | { kind: 'checking' }
  | { kind: 'available'; version: string }
  | { kind: 'progress'; percent: number }
  | { kind: 'none' }
  | { kind: 'error' }
  | { kind: 'downloaded'; version: string }

export const IDLE_UPDATE: UpdateSnapshot = { phase: 'idle', version: null }

/** Returns the very same snapshot when the event changes nothing. */
export function reduceUpdate(previous: UpdateSnapshot, event: UpdateEvent): UpdateSnapshot {
  if (event.kind === 'downloaded') return { phase: 'ready', version: event.version }
  // Whatever a later check finds, what was downloaded gets installed.
  if (previous.phase === 'ready') return previous
  switch (event.kind) {
    case 'checking':
    case 'error':
      return { phase: event.kind, version: null }
    case 'available':
      return { phase: 'downloading', version: event.version }
    case 'none':
      return previous.phase === 'idle' ? previous : IDLE_UPDATE
    case 'progress': {
      if (previous.phase !== 'downloading' || !Number.isFinite(event.percent)) return previous
      const downloadPercent = Math.min(100, Math.max(0, Math.floor(event.percent)))
      return downloadPercent === previous.downloadPercent ? previous : { ...previous, downloadPercent }
    }
  }
}

export const toDesktopUpdateStatus = (
  currentVersion: string,
  { phase, version }: UpdateSnapshot,
): DesktopUpdateState => ({ phase, currentVersion, availableVersion: version })
