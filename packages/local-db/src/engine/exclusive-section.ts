import type { Stop } from '@zenqo/contracts/time.ts'

export interface ExclusiveSection {
  /** Waits until the section is free; returns how to leave it. Urgent work goes before all other that still waits. */
  enter(isUrgent?: boolean): Promise<Stop>
  run<T>(work: () => Promise<T>, isUrgent?: boolean): Promise<T>
}

/** Lets in one at a time, in the order of arrival. */
export function createExclusiveSection(): ExclusiveSection {
  const urgent: (() => void)[] = []
  const others: (() => void)[] = []
  let isHeld = false

  function letNextIn() {
    const next = urgent.shift() ?? others.shift()
    isHeld = next !== undefined
    next?.()
  }

  function enter(isUrgent = false) {
    return new Promise<Stop>(entered => {
      let hasLeft = false
      const leave = () => {
        if (!hasLeft) letNextIn()
        hasLeft = true
      }
      const waiting = isUrgent ? urgent : others
      waiting.push(() => entered(leave))
      if (!isHeld) letNextIn()
    })
  }

  return {
    enter,
    async run(work, isUrgent) {
      const leave = await enter(isUrgent)
      try {
        return await work()
      } finally {
        leave()
      }
    },
  }
}
