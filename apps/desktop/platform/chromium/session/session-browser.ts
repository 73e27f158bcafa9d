import { ignoreGone, type Target } from '../browser/connection.ts'
import { type Browser, type BrowserOptions, launchBrowser } from '../browser/launch.ts'
import { watchTargets } from '../browser/watch-targets.ts'

type Duty = (target: Target) => Promise<unknown>

export interface SessionBrowser {
  /** The running browser; it starts when it is first asked for, and again when it has ended. */
  get(): Promise<Browser>
  readonly isRunning: boolean
  /** Something to do with every page and worker before it runs, and now with those that run already. */
  assign(duty: Duty): void
  /** The pages and workers that run now. */
  readonly targets: ReadonlySet<Target>
  stop(): Promise<void>
}

export function createSessionBrowser(around: {
  options: () => Promise<BrowserOptions>
  /** Before anybody gets the browser. */
  furnish: (browser: Browser) => Promise<void>
}): SessionBrowser {
  const targets = new Set<Target>()
  const duties = new Set<Duty>()
  let running: Promise<Browser> | null = null

  async function start(): Promise<Browser> {
    const browser = await launchBrowser(await around.options())
    void browser.ended.then(() => (running = null))
    await watchTargets(browser, {
      pagesOpenWindows: false,
      prepare(target) {
        targets.add(target)
        void target.gone.then(() => targets.delete(target))
        return Promise.all([...duties].map(duty => duty(target)))
      },
    })
    await around.furnish(browser)
    return browser
  }

  return {
    get: () => (running ??= start()),
    targets,
    get isRunning() {
      return running !== null
    },
    assign(duty) {
      duties.add(duty)
      for (const target of targets) duty(target).catch(ignoreGone)
    },
    async stop() {
      await (await running?.catch(() => null))?.stop()
    },
  }
}
