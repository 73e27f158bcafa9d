import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'

/** What the page needs of the host before anybody is signed in. */
export type PageHost = Pick<
  ZenqoDesktop,
  | 'openLogin'
  | 'getAuthAttemptId'
  | 'onSetSession'
  | 'pullAuthNonce'
  | 'ackAuthNonce'
  | 'onAuthRejected'
  | 'pullAuthRejection'
  | 'ackAuthRejection'
  | 'provisionDeviceToken'
  | 'getDeviceCredentialState'
  | 'getSavedDeviceId'
  | 'onReprovisionNeeded'
  | 'apiRequest'
  | 'apiStreamStart'
  | 'apiStreamAbort'
  | 'startAccountExport'
  | 'cancelAccountExport'
>

const nothing = async () => null
const never = () => () => {}
const fail = () => Promise.reject(new TypeError('This page has no host'))

/** Lets the page paint by itself, as when a new build is tried, with nobody signed in. */
const NO_HOST: PageHost = {
  openLogin: nothing,
  getAuthAttemptId: nothing,
  onSetSession: never,
  pullAuthNonce: nothing,
  ackAuthNonce: async () => false,
  onAuthRejected: never,
  pullAuthRejection: nothing,
  ackAuthRejection: async () => false,
  provisionDeviceToken: async () => ({ ok: false, error: 'no-host' }),
  getDeviceCredentialState: async () => ({ kind: 'unavailable' }),
  getSavedDeviceId: nothing,
  onReprovisionNeeded: never,
  apiRequest: fail,
  apiStreamStart: fail,
  apiStreamAbort: () => {},
  startAccountExport: fail,
  cancelAccountExport: fail,
}

export const findHost = (): PageHost => globalThis.zenqoDesktop ?? NO_HOST
