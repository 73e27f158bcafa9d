import { createServerClock, type ServerClock } from '@zenqo/contracts/server-clock.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellSystem } from '../../platform/desktop-shell.ts'

/** The host's one estimate of the server's time. The monotonic clock can stand still in sleep, so it starts again. */
export function createHostClock({ system, time }: { system: Pick<ShellSystem, 'onResume'>; time: Time }): ServerClock {
  const clock = createServerClock({ wallNow: time.now, tick: time.monotonic })
  system.onResume(clock.reset)
  return clock
}
