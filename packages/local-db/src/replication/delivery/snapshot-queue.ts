import { limits } from '../../schema/loading-policies.ts'

export interface SnapshotQueue {
  /** Runs `work` when it's its turn: the lowest priority first, one at a time for each table. */
  run<T>(table: string, priority: number, work: () => Promise<T>): Promise<T>
  close(reason: Error): void
}

interface Entry {
  table: string
  priority: number
  start: () => Promise<void>
  refuse: (reason: Error) => void
}

export function createSnapshotQueue(): SnapshotQueue {
  const waiting: Entry[] = []
  const busy = new Set<string>()

  function startNext() {
    while (busy.size < limits.subsetConcurrency) {
      const next = waiting.filter(({ table }) => !busy.has(table)).sort((a, b) => a.priority - b.priority)[0]
      if (!next) return
      waiting.splice(waiting.indexOf(next), 1)
      busy.add(next.table)
      void next.start().then(() => {
        busy.delete(next.table)
        startNext()
      })
    }
  }

  return {
    run(table, priority, work) {
      return new Promise((resolve, reject) => {
        const start = () => work().then(resolve, reject)
        waiting.push({ table, priority, start, refuse: reject })
        startNext()
      })
    },
    close(reason) {
      for (const { refuse } of waiting.splice(0)) refuse(reason)
    },
  }
}
