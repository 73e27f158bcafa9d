import type { Browser } from './launch.ts'

export interface BrowserKeeper {
  get(): Promise<Browser>
  readonly isRunning: boolean
  stop(): Promise<void>
}

/** Starts a browser when it is first asked for, and again when it has ended or could not start. */
export function keepBrowser(start: () => Promise<Browser>): BrowserKeeper {
  let running: Promise<Browser> | null = null
  return {
    get() {
      if (running) return running
      running = start()
      const forget = () => void (running = null)
      running.then(browser => browser.ended).then(forget, forget)
      return running
    },
    get isRunning() {
      return running !== null
    },
    async stop() {
      await (await running?.catch(() => null))?.stop()
    },
  }
}
