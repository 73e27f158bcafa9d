import type { Stop } from '@zenqo/contracts/time.ts'
import { nextTask } from './next-task.ts'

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
    isHeld = true
    const letIn = urgent.shift() ?? others.shift()
    letIn?.()
  }

  function enter(isUrgent = false) {
    return new Promise<Stop>(entered => {
      let hasLeft = false
      const leave = () => {
        if (hasLeft) return
        hasLeft = true
        if (urgent.length + others.length === 0) isHeld = false
        // The next may keep the thread busy for long, so the result of this one is delivered first.
        else void nextTask().then(letNextIn)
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
