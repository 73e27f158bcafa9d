import { APP_ORIGIN } from './constants.ts'

/** True for an address on the application's own origin. A port or a user name makes it another one. */
export function isAppPage(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, host, username, password } = new URL(address)
  return `${protocol}//${host}` === APP_ORIGIN && !username && !password
}
