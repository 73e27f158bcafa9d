import { join } from 'node:path'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { openShell } from '../platform/open-shell.ts'
import { start } from './shell/start.ts'

/** The build puts this file into `main`, beside `renderer` and `bridge`. */
const built = join(import.meta.dirname, '..')

start({
  shell: await openShell({
    bridgeDirectory: join(built, 'bridge'),
    resourcesDirectory: join(built, '../resources'),
    // Each mirrored table waits there for its changes, and the lease must be renewed all the same.
    busyHosts: [new URL(API_ORIGIN).hostname],
  }),
  time: systemTime,
  environment: process.env,
  pageFiles: join(built, 'renderer'),
})
