type Lane = 'sweep' | 'enrichment'

/** The one lease that keeps the sweep and enrichment from overlapping. A waiting sweep goes first. */
export interface AutomationCoordinator {
  /** Once the signal aborts, a call that still waits rejects, and one that holds the lease loses it, even mid-work. */
  run<Value>(lane: Lane, signal: AbortSignal, work: () => Promise<Value>): Promise<Value>
}

interface Turn {
  lane: Lane
  begin(): void
}

export function createAutomationCoordinator(): AutomationCoordinator {
  let holder: Turn | undefined
  const waiting = new Set<Turn>()

  function passOn() {
    if (holder) return
    const turns = [...waiting]
    holder = turns.find(({ lane }) => lane === 'sweep') ?? turns[0]
    if (!holder) return
    waiting.delete(holder)
    holder.begin()
  }

  return {
    async run(lane, signal, work) {
      signal.throwIfAborted()
      const turn: Turn = { lane, begin() {} }
      function leave() {
        waiting.delete(turn)
        if (holder === turn) holder = undefined
        passOn()
      }
      const begun = new Promise<void>((resolve, reject) => {
        turn.begin = resolve
        signal.addEventListener('abort', () => {
          reject(signal.reason)
          leave()
        })
      })
      waiting.add(turn)
      passOn()
      try {
        await begun
        return await work()
      } finally {
        leave()
      }
    },
  }
}
