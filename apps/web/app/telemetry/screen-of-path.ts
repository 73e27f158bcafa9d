import type { Screen } from './events/product-events.ts'

/** The first match wins. */
const ROUTE_SCREENS: readonly (readonly [section: string, screen: Screen])[] = [
  ['home', 'home'],
  ['inbox', 'inbox'],
  ['network', 'people'],
  ['profile', 'profile'],
  ['companies', 'company'],
  ['groups', 'groups'],
  ['reminders', 'reminders'],
  ['feed', 'feed'],
  ['files', 'files'],
  ['chat', 'chat'],
  ['settings/vault', 'vault'],
  ['settings', 'settings'],
]

export const screenOfPath = (pathname: string): Screen | undefined =>
  ROUTE_SCREENS.find(([section]) => `${pathname}/`.startsWith(`/dashboard/${section}/`))?.[1]
