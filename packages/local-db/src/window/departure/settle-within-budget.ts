import { systemTime, type Time } from '@zenqo/contracts/time.ts'

/** How long each step of a close may hold up a sign-out. */
const LOCAL_DB_CLOSE_TIMEOUT_MS = 2000

/** Returns whether the task was done in time. One that takes longer goes on by itself. */
export function settleCloseWithinBudget(task: Promise<unknown>, time: Time = systemTime): Promise<boolean> {
  return new Promise(resolve => {
    const timer = time.after(LOCAL_DB_CLOSE_TIMEOUT_MS, () => resolve(false))
    const settle = (isDone: boolean) => {
      timer.cancel()
      resolve(isDone)
    }
    task.then(
      () => settle(true),
      () => settle(false),
    )
  })
}
