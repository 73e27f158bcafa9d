/**
 * Runs `work` once at a time. All who ask while it runs share the one run that follows: it starts after they asked, so
 * it sees what each of them knew.
 */
export function createCoalescedRun(work: () => Promise<void>) {
  let running: Promise<void> | null = null
  let waiting: Promise<void> | null = null

  function start() {
    waiting = null
    running = work().finally(() => {
      if (!waiting) running = null
    })
    return running
  }
  return {
    run: () => (running ? (waiting ??= running.then(start, start)) : start()),
    /** Resolves once all that was asked for so far has run, with success or failure. */
    idle: () => Promise.allSettled([running, waiting]),
  }
}
