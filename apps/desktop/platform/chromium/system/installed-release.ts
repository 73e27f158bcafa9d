import { readFileSync, writeFileSync } from 'node:fs'
import type { SimulatedUpdater } from '../../simulated/updater.ts'

/** Plays the installation of a release: what was downloaded when the application ends is the version that runs next. */
export function createInstalledRelease(path: () => string) {
  let downloaded: string | null = null
  return {
    follow: ({ onEvent }: SimulatedUpdater) =>
      onEvent(event => {
        if (event.kind === 'downloaded') downloaded = event.version
      }),
    install() {
      if (downloaded !== null) writeFileSync(path(), downloaded)
    },
    /** Null while the version that was built is the newest. */
    version(): string | null {
      try {
        return readFileSync(path(), 'utf8')
      } catch {
        return null
      }
    },
  }
}
