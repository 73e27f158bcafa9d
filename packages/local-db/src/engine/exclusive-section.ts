import type { Stop } from '@zenqo/contracts/time.ts'

export interface ExclusiveSection {
  /** Waits until the section is free; returns how to leave it. */
  enter(): Promise<Stop>
  run<T>(work: () => Promise<T>): Promise<T>
}

/** Lets in one at a time, in the order of arrival. */
export function createExclusiveSection(): ExclusiveSection {
  let last = Promise.resolve()
  const enter = () =>
    new Promise<Stop>(entered => {
      const before = last
      last = new Promise(leave => void before.then(() => entered(leave)))
    })
  return {
    enter,
    async run(work) {
      const leave = await enter()
      try {
        return await work()
      } finally {
        leave()
      }
    },
  }
}
