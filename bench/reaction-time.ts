import type { Page } from 'playwright-core'

const TIMEOUT_MS = 60_000

/**
 * Has the page wait for the next event of a type, and for what it leads to. Returns how many milliseconds lie between
 * them, once `act` has caused the event. `isDone` runs in the page after each change of its document, and may use
 * nothing but its argument.
 */
export async function reactionTime<Argument>(
  page: Page,
  type: string,
  act: () => Promise<unknown>,
  isDone: (argument: Argument) => boolean,
  argument: Argument,
): Promise<number> {
  const values = [JSON.stringify(type), String(isDone), JSON.stringify(argument), TIMEOUT_MS]
  const watch = await page.evaluateHandle<{ time: Promise<number> }>(`(${String(watchReaction)})(${values.join()})`)
  await act()
  return watch.evaluate(({ time }) => time)
}

/** In the page. */
function watchReaction<Argument>(
  type: string,
  isDone: (argument: Argument) => boolean,
  argument: Argument,
  timeoutMs: number,
) {
  const time = new Promise<number>((resolve, reject) => {
    setTimeout(() => reject(new Error(`Nothing came of the ${type} event`)), timeoutMs)
    addEventListener(
      type,
      ({ timeStamp }) => {
        new MutationObserver((_, observer) => {
          if (!isDone(argument)) return
          observer.disconnect()
          resolve(performance.now() - timeStamp)
        }).observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
      },
      { capture: true, once: true },
    )
  })
  time.catch(() => {})
  return { time }
}
