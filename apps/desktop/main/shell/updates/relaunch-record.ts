import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import { isAppPage } from '../app-origin.ts'
import { APP_ORIGIN } from '../constants.ts'

// Before the host quits to start again, as for an update, it writes down what the window shows, and the next start opens
// that. The count of attempts keeps a version that cannot be installed from being tried for ever.

const RELAUNCH_WINDOW_MAX_AGE_MS = 3_600_000

const RelaunchRecord = z.object({
  targetVersion: z.string(),
  /** How many installs of that version the host has started by itself. */
  attempts: z.number(),
  /** When it was written, in milliseconds since the Unix epoch. */
  at: z.number(),
  /** A path of the app page. */
  route: z
    .string()
    .transform(route => routeToRestore(APP_ORIGIN + route))
    .nullable()
    .catch(null),
})
type RelaunchRecord = z.infer<typeof RelaunchRecord>

export interface RelaunchMoment {
  targetVersion: string
  /** What the main window shows; null when it is closed or hidden. */
  windowUrl: string | null
  now: number
}

/** The path that opens this page of the application again; null for any but the dashboard's. */
export function routeToRestore(url: string): string | null {
  if (!isAppPage(url)) return null
  const { pathname, search, hash } = new URL(url)
  const route = pathname + search + hash
  return route === '/dashboard' || /^\/dashboard[/?]/.test(route) ? route : null
}

export function attemptsFor(path: string, version: string): number {
  const record = read(path)
  return record?.targetVersion === version ? record.attempts : 0
}

/** For an install that the host starts by itself. */
export function recordIdleRelaunch(path: string, moment: RelaunchMoment): void {
  write(path, moment, attemptsFor(path, moment.targetVersion) + 1)
}

/** For any other new start. */
export function keepRelaunchRoute(path: string, moment: RelaunchMoment): void {
  write(path, moment, attemptsFor(path, moment.targetVersion))
}

/** The route to open at this start, which no later start gets. */
export function takeRelaunchRoute(path: string, { currentVersion, now }: { currentVersion: string; now: number }) {
  const record = read(path)
  if (!record) return null
  if (record.targetVersion === currentVersion) rmSync(path, { force: true })
  else dropRoute(path, record)
  return now - record.at <= RELAUNCH_WINDOW_MAX_AGE_MS ? record.route : null
}

function dropRoute(path: string, record: RelaunchRecord) {
  try {
    writeFileSync(path, JSON.stringify({ ...record, route: null }))
  } catch {
    rmSync(path, { force: true })
  }
}

function write(path: string, { targetVersion, windowUrl, now }: RelaunchMoment, attempts: number) {
  const route = windowUrl === null ? null : routeToRestore(windowUrl)
  const record: RelaunchRecord = { targetVersion, attempts, at: now, route }
  try {
    writeFileSync(path, JSON.stringify(record))
  } catch {
    // The update goes ahead, and the next start opens no window.
  }
}

function read(path: string): RelaunchRecord | null {
  try {
    return parseJsonAs(RelaunchRecord, readFileSync(path, 'utf8'))
  } catch {
    return null
  }
}
