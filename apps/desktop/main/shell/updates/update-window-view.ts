import type { UpdateSnapshot } from './update-snapshot.ts'

/** What the update window shows. */
export interface UpdateWindowView {
  headline: string
  detail: string
  /** Percent of the download; null while it is unknown. */
  progress: number | null
  busy: boolean
  action: 'restart' | 'retry' | null
  actionLabel: string
  disabled: boolean
}

export function describeUpdateWindow(
  currentVersion: string,
  snapshot: UpdateSnapshot,
  installing: boolean,
): UpdateWindowView {
  const installed = `Version ${currentVersion} is installed on this Mac.`
  const view = { detail: installed, progress: null, busy: false, action: null, actionLabel: '', disabled: false }
  switch (snapshot.phase) {
    case 'checking':
      return { ...view, headline: 'Checking for updates…', busy: true }
    case 'downloading':
      return {
        ...view,
        headline: `Downloading version ${snapshot.version}…`,
        detail: 'You can keep using zenqo while it downloads.',
        progress: snapshot.downloadPercent ?? null,
        busy: true,
      }
    case 'ready':
      return {
        ...view,
        headline: `Version ${snapshot.version} is ready`,
        action: 'restart',
        actionLabel: 'Restart to update',
        disabled: installing,
      }
    case 'error':
      return {
        ...view,
        headline: 'Could not check for updates',
        detail: `${installed} Check your connection, then try again.`,
        action: 'retry',
        actionLabel: 'Try again',
      }
    case 'idle':
      return { ...view, headline: 'zenqo is up to date' }
  }
}
