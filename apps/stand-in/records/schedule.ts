import type { Timer } from '@zenqo/contracts/time.ts'
import type { AreaContext } from '../areas/area.ts'
import { defineRecords } from './records.ts'

export interface Schedule<Job> {
  /** Replaces the job with this key, if there is one. */
  set(key: string, dueAt: number, job: Job): void
  cancel(key: string): void
}

/** Timers that outlast a restart. Open each `name` once for a server, as it starts. */
export function openSchedule<Job>(
  { records, time }: Pick<AreaContext, 'records' | 'time'>,
  name: string,
  run: (job: Job, key: string) => Promise<void>,
): Schedule<Job> {
  const jobs = records(defineRecords<{ dueAt: number; job: Job }>(`schedule.${name}`))
  const timers = new Map<string, Timer>()

  function cancel(key: string) {
    timers.get(key)?.cancel()
    timers.delete(key)
    jobs.delete(key)
  }
  function arm(key: string, dueAt: number, job: Job) {
    const timer = time.after(Math.max(0, dueAt - time.now()), () => {
      cancel(key)
      return run(job, key)
    })
    timers.set(key, timer)
  }

  for (const [key, { dueAt, job }] of jobs.entries()) arm(key, dueAt, job)
  return {
    set(key, dueAt, job) {
      cancel(key)
      jobs.set(key, { dueAt, job })
      arm(key, dueAt, job)
    },
    cancel,
  }
}
