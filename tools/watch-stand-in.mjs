import { watch } from 'node:fs'
import { join } from 'node:path'
import { findFreePort, startStandIn } from './application.mjs'

const SOURCES = ['apps/stand-in', 'packages/contracts/src'].map(folder => join(import.meta.dirname, '..', folder))
const DEBOUNCE_MS = 200

/** Starts the stand-in server, and restarts it at the same address whenever its code changes. */
export async function watchStandIn(/** @type {string[]} */ ...flags) {
  const port = `--port=${await findFreePort()}`
  const first = await startStandIn(port, ...flags)
  /** @type {Promise<typeof first | null>} */
  let running = Promise.resolve(first)
  /** @type {NodeJS.Timeout | undefined} */
  let debounce

  function restart() {
    running = running.then(async server => {
      await server?.stop()
      console.log('Restarting the stand-in server…')
      // It has printed its error, and the next edit tries again.
      return startStandIn(port, ...flags).catch(() => null)
    })
  }
  const watchers = SOURCES.map(folder =>
    watch(folder, { recursive: true }, (_event, file) => {
      if (!file?.endsWith('.ts') || file.endsWith('.test.ts')) return
      clearTimeout(debounce)
      debounce = setTimeout(restart, DEBOUNCE_MS)
    }),
  )
  return {
    origin: first.origin,
    async stop() {
      clearTimeout(debounce)
      for (const watcher of watchers) watcher.close()
      await (await running)?.stop()
    },
  }
}
