/*
 * Reads what the browser extension announces in data attributes on the page's root element, and
 * waits for it to change. The observer and the waits all go through one reading of those marks,
 * while the ping uses events to learn whether the extension responds right now. Without a
 * document, the extension reads as absent, observing does nothing and the waits give false.
 */
import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { systemTime, type Stop, type Time } from '@zenqo/contracts/time.ts'
import { onExtensionEvent, sendToExtension } from './events.ts'
import { waitFor } from './wait-for.ts'

/** How long after the page loads the extension may take to mark it. */
export const PRESENCE_GRACE_MS = 2000
const EXTENSION_PING_TIMEOUT_MS = 300
const UNKNOWN_HANDSHAKE_VERSION = 0
/**
 * Taken when this module is first evaluated, which stands for the page's load.
 */
const MODULE_INIT_AT_MS = systemTime.monotonic()

/**
 * Attribute names, as the observer needs them, while the reading below uses the dataset keys. A
 * change to a mark that is not listed here would go unnoticed.
 */
const HANDSHAKE_ATTRS = [
  handshake.EXTENSION_DATASET_ATTR,
  handshake.EXTENSION_AUTHED_DATASET_ATTR,
  handshake.EXTENSION_VERSION_DATASET_ATTR,
  handshake.EXTENSION_USER_DATASET_ATTR,
  handshake.EXTENSION_DEVICE_DATASET_ATTR,
]

export interface ExtensionState {
  present: boolean
  /** It holds a product session. */
  authed: boolean
  /** 0 when it announces none. */
  version: number
  outdated: boolean
  /** These two are null unless it is authed. */
  userId: string | null
  /**
   * Also null when an authed extension names no device, and `readyForUser` then finds it not
   * ready.
   */
  deviceId: string | null
  /** Only for presenting to the server when a grant is minted. */
  announcedDeviceId: string | null
}

export function readExtensionState(): ExtensionState {
  const marks = globalThis.document?.documentElement.dataset ?? {}
  const installed = marks[handshake.EXTENSION_DATASET_KEY] === handshake.EXTENSION_PRESENT_MARKER
  const authed = marks[handshake.EXTENSION_AUTHED_DATASET_KEY] === handshake.EXTENSION_AUTHED_MARKER
  const versionText = marks[handshake.EXTENSION_VERSION_DATASET_KEY] ?? ''
  const user = marks[handshake.EXTENSION_USER_DATASET_KEY] ?? null
  // `||` turns an empty id into null as well.
  const device = marks[handshake.EXTENSION_DEVICE_DATASET_KEY] || null
  const parsed = Number.parseInt(versionText, 10)
  // "beta" and "-1" both become 0, the unknown version.
  const version = Number.isFinite(parsed) && parsed > 0 ? parsed : UNKNOWN_HANDSHAKE_VERSION
  // A single mark is enough for `present`. Without a version, only the installed marker makes it
  // outdated: an extension marked just as authed is present with version 0, yet not outdated.
  return {
    present: installed || authed || Boolean(versionText || user || device),
    authed,
    version,
    outdated: version === UNKNOWN_HANDSHAKE_VERSION ? installed : version < handshake.MIN_SUPPORTED_HANDSHAKE_VERSION,
    userId: authed ? user : null,
    deviceId: authed ? device : null,
    announcedDeviceId: device,
  }
}

export const isExtensionPresentNow = (): boolean => readExtensionState().present

/** The extension's device id if it can work for this user, else null. */
export const readyForUser = (state: ExtensionState, userId: string): string | null =>
  !state.outdated && state.userId === userId ? state.deviceId : null

/**
 * Reports changes only, never the state at the start, so callers read that themselves.
 */
export function observeExtensionState(onChange: (state: ExtensionState) => void): Stop {
  if (!globalThis.document) return () => {}
  const observer = new MutationObserver(() => onChange(readExtensionState()))
  observer.observe(document.documentElement, { attributeFilter: HANDSHAKE_ATTRS })
  return () => observer.disconnect()
}

/** The timeout counts from the page's load, so a late caller gets its answer at once. */
export function awaitExtensionPresent(
  timeoutMs = PRESENCE_GRACE_MS,
  { time, moduleInitAtMs } = { time: systemTime, moduleInitAtMs: MODULE_INIT_AT_MS },
): Promise<boolean> {
  // Called 2500 ms after the load with a timeout of 2000, this leaves -500, and `awaitState`
  // answers from the current marks alone.
  return awaitState(state => state.present, timeoutMs - (time.monotonic() - moduleInitAtMs), time)
}

export const awaitExtensionAuthedFor = (sessionUserId: string, timeoutMs: number, time = systemTime) =>
  awaitState(state => state.userId === sessionUserId, timeoutMs, time)

async function awaitState(holds: (state: ExtensionState) => boolean, timeoutMs: number, time: Time) {
  // Comes before the timeout check, so a state that already holds gives true even when no time is
  // left.
  if (holds(readExtensionState())) return true
  if (timeoutMs <= 0 || !globalThis.document) return false
  return waitFor<boolean>(settle => observeExtensionState(state => holds(state) && settle(true)), {
    time,
    timeoutMs,
    fallback: false,
  })
}

export async function extensionAnswersPing(timeoutMs = EXTENSION_PING_TIMEOUT_MS, time = systemTime) {
  if (!globalThis.window) return false
  // Listens before the ping goes out: events are dispatched synchronously, so a pong may arrive
  // before `sendToExtension` returns.
  const answered = waitFor<boolean>(settle => onExtensionEvent(handshake.EVENT_EXTENSION_PONG, () => settle(true)), {
    time,
    timeoutMs,
    fallback: false,
  })
  sendToExtension(handshake.EVENT_EXTENSION_PING)
  return answered
}
