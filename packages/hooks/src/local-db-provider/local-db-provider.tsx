import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { requestAdmission } from '@zenqo/local-db/engine/admission/request-admission.ts'
import { createLogger, type StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { createBrowserDeliveryWake } from '@zenqo/local-db/replication/leading/delivery-wake.ts'
import { openMirrorStore } from '@zenqo/local-db/window/open-mirror-store.ts'
import { openWindowMirror, type WindowMirror } from '@zenqo/local-db/window/window-mirror.ts'
import { type ReactNode, useState, useSyncExternalStore } from 'react'
import { MirrorContext, NO_MIRROR } from './use-local-db.ts'

/** Within this time the first screen has asked for its rows. */
const FIRST_READS_MS = 200

export interface LocalDbProviderProps {
  /** The signed-in user, whose store it is. */
  ownerUserId: string
  workspaceId: string
  /** Starts this window's database worker: `mirrorWorkerFactory`. Without it the database runs in the page itself. */
  createWorker?: () => Worker
  /** Default: one that writes to the console. */
  logger?: StructuredLogger
  children: ReactNode
}

/**
 * Opens the user's local database for the views below, which read it with `useLocalDb`. With another user or workspace,
 * they and the database begin again.
 */
export const LocalDbProvider = (props: LocalDbProviderProps) => (
  <OpenMirror key={`${props.ownerUserId} ${props.workspaceId}`} {...props} />
)

function OpenMirror({ children, ...props }: LocalDbProviderProps) {
  const [{ subscribe, getMirror }] = useState(() => createHolder(() => openMirror(props)))
  const mirror = useSyncExternalStore(subscribe, getMirror)
  return <MirrorContext value={mirror ?? NO_MIRROR}>{children}</MirrorContext>
}

/** Has the mirror open for as long as the view is there. */
function createHolder(open: () => WindowMirror) {
  let mirror: WindowMirror | null = null
  return {
    getMirror: () => mirror,
    subscribe() {
      const opened = open()
      mirror = opened
      return () => {
        opened.close()
        mirror = null
      }
    },
  }
}

function openMirror({
  ownerUserId: userId,
  workspaceId,
  createWorker,
  logger = createLogger(),
}: Omit<LocalDbProviderProps, 'children'>) {
  const scope = { userId, workspaceId }
  return openWindowMirror({
    scope,
    logger,
    requestAdmission: previous => requestAdmission({ scope, origin: location.origin }, previous),
    openDb: lease => openMirrorStore({ ...lease, logger, ...(createWorker && { createWorker }) }),
    wake: createBrowserDeliveryWake(),
    giveWay: () => sleep(systemTime, FIRST_READS_MS),
  })
}
