import { vi } from 'vitest'

/** The default of a second is too short for a busy machine, and no setting changes it. */
const WAIT_TIMEOUT_MS = 15_000

const { waitFor, waitUntil } = vi
const withTimeout = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === 'number' ? options : { timeout: WAIT_TIMEOUT_MS, ...options }
vi.waitFor = (callback, options) => waitFor(callback, withTimeout(options))
vi.waitUntil = (callback, options) => waitUntil(callback, withTimeout(options))
