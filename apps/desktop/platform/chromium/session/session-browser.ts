import { ignoreGone, type Target } from '../browser/connection.ts'
import { type BrowserKeeper, keepBrowser } from '../browser/keep-browser.ts'
import { type Browser, type BrowserOptions, launchBrowser } from '../browser/launch.ts'
import { watchTargets } from '../browser/watch-targets.ts'

type Duty = (target: Target) => Promise<unknown>

export interface SessionBrowser extends BrowserKeeper {
  /** Does this with every page and worker before it runs, and now with those that run already. */
  assign(duty: Duty): void
  /** The pages and workers that run now. */
  readonly targets: ReadonlySet<Target>
}

export function createSessionBrowser(around: {
  options: () => Promise<BrowserOptions>
  /** Before anybody gets the browser. */
  furnish: (browser: Browser) => Promise<void>
}): SessionBrowser {
  const targets = new Set<Target>()
  const duties = new Set<Duty>()

  const keeper = keepBrowser(async () => {
    const browser = await launchBrowser(await around.options())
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
  })

  return {
    get: keeper.get,
    stop: keeper.stop,
    get isRunning() {
      return keeper.isRunning
    },
    targets,
    assign(duty) {
      duties.add(duty)
      for (const target of targets) duty(target).catch(ignoreGone)
    },
  }
}
