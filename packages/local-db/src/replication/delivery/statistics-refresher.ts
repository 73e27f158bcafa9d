import type { Stop, Time, Timer } from '@zenqo/contracts/time.ts'
import { refreshPlannerStatistics } from '../../engine/maintenance/planner-statistics.ts'
import type { AdmittedDb } from '../admitted-db.ts'

/** An analysis of a large table holds up whoever reads, and while the mirror is filled there would be one every moment. */
const PAUSE_MS = 5000

export interface StatisticsRefresher {
  /** The tables have got other rows. */
  touch(tables: readonly string[]): void
  stop: Stop
}

/** Keeps the database's plans sound while rows arrive. */
export function createStatisticsRefresher(db: AdmittedDb, time: Time): StatisticsRefresher {
  const touched = new Set<string>()
  let timer: Timer | null = null
  return {
    touch(tables) {
      for (const table of tables) touched.add(table)
      if (touched.size > 0) timer ??= time.after(PAUSE_MS, refresh)
    },
    stop: () => timer?.cancel(),
  }

  function refresh() {
    const tables = [...touched]
    touched.clear()
    void refreshPlannerStatistics(db, tables).then(() => (timer = null))
  }
}
