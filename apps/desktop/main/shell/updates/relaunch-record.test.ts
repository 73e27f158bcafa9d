/*
 * Checks the small file that carries a route and a count of attempts from one start to the next.
 * The tests use real files and pass the time in, so the age limit can be met exactly.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import {
  attemptsFor,
  keepRelaunchRoute,
  recordIdleRelaunch,
  routeToRestore,
  takeRelaunchRoute,
} from './relaunch-record.ts'

const HOUR = 3_600_000
const inNewFolder = () => join(createFakeShell().process.userDataDirectory, 'idle-relaunch.json')
const moment = { targetVersion: '2.0', windowUrl: 'app://zenqo/dashboard/people?tab=all#top', now: 1000 }

// After `/dashboard` only a slash, a question mark or the end is accepted, which rules out both
// `/dashboards` and a bare `#top`.
test.each([
  ['app://zenqo/dashboard', '/dashboard'],
  ['app://zenqo/dashboard?a=1', '/dashboard?a=1'],
  ['app://zenqo/dashboard/people#top', '/dashboard/people#top'],
  ['app://zenqo/dashboard#top', null],
  ['app://zenqo/dashboards', null],
  ['app://zenqo/', null],
  ['https://zenqo/dashboard', null],
  ['', null],
])('from "%s" the route is %s', (url, route) => {
  expect(routeToRestore(url)).toBe(route)
})

test('the next start opens what the window showed, once, and attempts count until the version runs', () => {
  const path = inNewFolder()
  recordIdleRelaunch(path, moment)
  // Written at 1000 and read exactly an hour later, which is still in time. Reading blanks the
  // route but keeps the count, so the next idle record makes it 2.
  expect(takeRelaunchRoute(path, { currentVersion: '1.0', now: HOUR + 1000 })).toBe('/dashboard/people?tab=all#top')
  expect(takeRelaunchRoute(path, { currentVersion: '1.0', now: HOUR + 1000 })).toBeNull()
  recordIdleRelaunch(path, moment)
  keepRelaunchRoute(path, moment)
  expect([attemptsFor(path, '2.0'), attemptsFor(path, '1.9')]).toEqual([2, 0])
  // One millisecond too old for its route, and the target version now runs, so the file goes too.
  expect(takeRelaunchRoute(path, { currentVersion: '2.0', now: HOUR + 1001 })).toBeNull()
  expect(existsSync(path)).toBe(false)
})

test.each(['', 'null', '{"targetVersion":2,"attempts":1,"at":1,"route":"/dashboard"}', '{"targetVersion":"2.0"}'])(
  'a record of %s is none',
  text => {
    const path = inNewFolder()
    writeFileSync(path, text)
    expect(takeRelaunchRoute(path, { currentVersion: '1.0', now: 1 })).toBeNull()
    expect(attemptsFor(path, '2.0')).toBe(0)
    // An unreadable record is left as it was, neither rewritten nor deleted.
    expect(readFileSync(path, 'utf8')).toBe(text)
  },
)

test('a route that leads elsewhere is dropped, and the attempts stay', () => {
  const path = inNewFolder()
  // Joined to the application's origin, the @ turns `zenqo` into a user name and what follows into
  // the host. The route alone falls back to null; the rest of the record stays valid.
  writeFileSync(path, '{"targetVersion":"2.0","attempts":2,"at":1,"route":"@evil.example/dashboard"}')
  expect(attemptsFor(path, '2.0')).toBe(2)
  expect(takeRelaunchRoute(path, { currentVersion: '1.0', now: 1 })).toBeNull()
})
