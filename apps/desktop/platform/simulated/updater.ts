/*
 * Plays an update from check to install without a network. A check reads `feed` and reports the
 * outcome as events that end in `none`, `error` or `downloaded`. The factory listens to its own
 * events, and a `downloaded` one is what permits `quitAndInstall`, which then counts, announces
 * and calls the given `quit`.
 */
import type { ShellUpdater } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import type { Simulated } from './simulated.ts'

export interface SimulatedUpdater extends Simulated<ShellUpdater> {
  /** What the next check finds: a newer release, none, or why it fails. */
  feed: { version: string } | null | Error
  timesChecked: number
  timesInstalled: number
}

/** Downloads what its feed names at once, and "installs" it by quitting. */
export function createSimulatedUpdater({ quit }: { quit: () => void }): SimulatedUpdater {
  let isDownloaded = false
  const updater: SimulatedUpdater = {
    feed: null,
    timesChecked: 0,
    timesInstalled: 0,
    async check() {
      updater.timesChecked++
      updater.onEvent.fire({ kind: 'checking' })
      // Read once and after `checking`, so a listener of that event can still change the feed,
      // while later changes wait for the next check.
      const { feed } = updater
      if (feed instanceof Error) {
        updater.onEvent.fire({ kind: 'error', error: feed })
        throw feed
      }
      if (!feed) return void updater.onEvent.fire({ kind: 'none' })
      updater.onEvent.fire({ kind: 'available', version: feed.version })
      updater.onEvent.fire({ kind: 'progress', percent: 100 })
      updater.onEvent.fire({ kind: 'downloaded', version: feed.version })
    },
    quitAndInstall() {
      if (!isDownloaded) throw new Error('No update has been downloaded')
      updater.timesInstalled++
      updater.onBeforeQuitForUpdate.fire()
      quit()
    },
    onEvent: createShellEvent(),
    onBeforeQuitForUpdate: createShellEvent(),
  }
  // Listening here, instead of setting the flag in `check`, makes a `downloaded` event that is
  // fired by hand count too. The flag is never reset.
  updater.onEvent(event => {
    if (event.kind === 'downloaded') isDownloaded = true
  })
  return updater
}
