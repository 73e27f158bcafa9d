import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { Updates } from './updater.ts'

const IDLE_INSTALL_POLL_MS = 60_000
const IDLE_INSTALL_AFTER_SECONDS = 600
const IDLE_INSTALL_READY_FOR_MS = 300_000
const IDLE_INSTALL_MAX_ATTEMPTS = 2

interface IdleGate {
  /** The version that is ready. */
  version: string | null
  idleSeconds: number
  /** How long the version has been seen ready. */
  readyForMs: number
  attempts: number
}

const shouldInstallWhileIdle = ({ version, idleSeconds, readyForMs, attempts }: IdleGate): boolean =>
  version !== null &&
  idleSeconds >= IDLE_INSTALL_AFTER_SECONDS &&
  readyForMs >= IDLE_INSTALL_READY_FOR_MS &&
  attempts < IDLE_INSTALL_MAX_ATTEMPTS

/** Installs an update that waits, at a moment when the user is away and leaves nothing unsaved. */
export function startIdleInstall({
  updates,
  idleSeconds,
  attemptsFor,
  hasUnsavedInput,
  install,
  time,
}: {
  updates: Pick<Updates, 'snapshot'>
  idleSeconds: () => number
  attemptsFor: (version: string) => number
  hasUnsavedInput: () => Promise<boolean>
  /** Returns whether the application is about to quit. */
  install: (version: string) => Promise<boolean>
  time: Time
}): Stop {
  let ready: { version: string; since: number } | null = null
  let isAttempting = false

  /** The version that may be installed now. */
  const openGate = () => {
    const { phase, version } = updates.snapshot()
    if (phase !== 'ready') {
      ready = null
      return null
    }
    if (ready?.version !== version) ready = { version, since: time.monotonic() }
    const gate = {
      version,
      idleSeconds: idleSeconds(),
      readyForMs: time.monotonic() - ready.since,
      attempts: attemptsFor(version),
    }
    return shouldInstallWhileIdle(gate) ? version : null
  }
  const attempt = async (version: string) => {
    if (await hasUnsavedInput()) return false
    return openGate() === version && install(version)
  }

  const polling = time.every(IDLE_INSTALL_POLL_MS, () => {
    if (isAttempting) return
    const version = openGate()
    if (version === null) return
    isAttempting = true
    // After a success the host is quitting.
    attempt(version)
      .catch(() => false)
      .then(isQuitting => (isAttempting = isQuitting))
  })
  return () => polling.cancel()
}
