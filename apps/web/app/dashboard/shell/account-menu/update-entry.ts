import type { DesktopUpdateState } from '@zenqo/contracts/desktop/update-state.ts'

/** What the menu knows of the updates while it is open. */
export interface UpdateKnowledge {
  /** Null before the host has said anything. */
  status: DesktopUpdateState | null
  /** The host refused, or didn't answer. */
  bridgeError: boolean
  /** The user has asked, and the host has yet to answer. */
  isAsking: boolean
  /** A check has ended without finding anything. */
  isChecked: boolean
}

export const NOTHING_KNOWN: UpdateKnowledge = { status: null, bridgeError: false, isAsking: false, isChecked: false }

export function learn(known: UpdateKnowledge, status: DesktopUpdateState): UpdateKnowledge {
  const hasJustChecked = known.status?.phase === 'checking' && status.phase === 'idle'
  const isChecked = hasJustChecked || (known.isChecked && status.phase !== 'checking')
  return { status, bridgeError: false, isAsking: false, isChecked }
}

/** The word at the end of the entry, and whether the entry can be chosen. */
export function describeDesktopUpdate({ status, bridgeError, isAsking, isChecked }: UpdateKnowledge) {
  if (bridgeError) return { label: 'Failed', disabled: false, isBusy: false }
  if (isAsking) return { label: 'Checking', disabled: true, isBusy: true }
  switch (status?.phase) {
    case 'checking':
      return { label: 'Checking', disabled: true, isBusy: true }
    case 'downloading':
      return { label: 'Downloading', disabled: true, isBusy: true }
    case 'ready':
      return { label: 'Update', disabled: false, isBusy: false }
    case 'error':
      return { label: 'Failed', disabled: false, isBusy: false }
    case 'idle':
      return { label: isChecked ? 'Updated' : null, disabled: false, isBusy: false }
    default:
      return { label: null, disabled: true, isBusy: false }
  }
}
