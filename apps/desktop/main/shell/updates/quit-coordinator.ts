import type { Time } from '@zenqo/contracts/time.ts'

export interface QuitCoordinator {
  /** Closes the window, shuts the services down, quits and installs. False when no update is ready or the system refuses. */
  requestUpdateInstall(): Promise<boolean>
  /** Holds a quit back until the window is closed and the services are down. */
  handleBeforeQuit(event: { preventDefault(): void }): void
}

/** How long an accepted installation may take to end this process. */
const INSTALL_QUIT_TIMEOUT_MS = 120_000

/** Every quit goes through here, so that the services are shut down exactly once before it. */
export function createUpdateInstallCoordinator({
  canInstallUpdate,
  shutdownDaemon,
  quitNormally,
  quitAndInstall,
  relaunch,
  time,
}: {
  canInstallUpdate: () => boolean
  shutdownDaemon: () => Promise<unknown>
  quitNormally: () => void
  /** Returns whether the installation was accepted. */
  quitAndInstall: () => boolean
  /** Called when an installation comes to nothing: the services are down, and only a new start brings them back. */
  relaunch: () => void
  time: Time
}): QuitCoordinator {
  let shutdown: Promise<unknown> | null = null
  let install: Promise<boolean> | null = null
  let isQuitRequested = false
  let isQuitAllowed = false

  const shutDownOnce = () => (shutdown ??= shutdownDaemon().catch(() => {}))
  const installOnceDown = async () => {
    await shutDownOnce()
    isQuitAllowed = true
    if (tryTo(quitAndInstall)) {
      time.after(INSTALL_QUIT_TIMEOUT_MS, relaunch)
      return true
    }
    install = null
    if (isQuitRequested) quitNormally()
    else relaunch()
    return false
  }
  const quitOnceDown = async () => {
    await shutDownOnce()
    if (install) return
    isQuitAllowed = true
    quitNormally()
  }

  return {
    async requestUpdateInstall() {
      if (!install && canInstallUpdate()) install = installOnceDown()
      return install ?? false
    },
    handleBeforeQuit(event) {
      if (isQuitAllowed) return
      event.preventDefault()
      if (!install && !isQuitRequested) void quitOnceDown()
      isQuitRequested = true
    },
  }
}

function tryTo(work: () => boolean) {
  try {
    return work()
  } catch {
    return false
  }
}
