/*
 * Carries messages between the page and the browser extension as events on `window`, typed by the
 * shared contract.
 */
import type { ExtensionEvents, PageEvents } from '@zenqo/contracts/extension-handshake.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

/**
 * An event whose detail is `void` takes no second argument.
 */
export function sendToExtension<Name extends keyof PageEvents>(
  name: Name,
  ...[detail]: PageEvents[Name] extends void ? [] : [PageEvents[Name]]
): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** The detail comes from another program, so its fields arrive unchecked. */
export function onExtensionEvent<Name extends keyof ExtensionEvents>(
  name: Name,
  listener: (detail: { [Field in keyof ExtensionEvents[Name]]?: unknown }) => void,
): Stop {
  // Without a detail the listener gets an empty object, so it can destructure its fields.
  const handle = (event: Event) => listener((event as CustomEvent).detail ?? {})
  window.addEventListener(name, handle)
  return () => window.removeEventListener(name, handle)
}
