import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellProcess } from '../../platform/desktop-shell.ts'

/** Writes a diagnostic line for developers. It never fails. */
export type Devlog = (line: string) => void

/** The lines go to `debug.log` in the user-data directory; a packaged build writes none. */
export function createDevlog({
  process,
  time,
  printsToo = false,
}: {
  process: Pick<ShellProcess, 'isPackaged' | 'userDataDirectory'>
  time: Pick<Time, 'now'>
  printsToo?: boolean
}): Devlog {
  let logPath: string | null = null
  return line => {
    if (process.isPackaged) return
    if (printsToo) console.log(line)
    try {
      logPath ??= join(process.userDataDirectory, 'debug.log')
      appendFileSync(logPath, `${new Date(time.now()).toISOString()} ${line}\n`)
    } catch {
      // A full disk or a missing directory must not stop the work that is being logged.
    }
  }
}
