export type UpdatePhase = 'idle' | 'checking' | 'downloading' | 'ready' | 'error'

export interface DesktopUpdateState {
  phase: UpdatePhase
  currentVersion: string
  /** The version that is downloading or ready. */
  availableVersion: string | null
}
