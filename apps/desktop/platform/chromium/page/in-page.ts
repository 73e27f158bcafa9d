import type { createGate as CreateGate } from './gate.ts'

/**
 * Runs in the world of the page's own scripts, before them. Its source text is what runs there, so it stands on nothing
 * around it. `secret` names the event with which the bridge's world hands over the door; no page script runs yet then.
 */
export function runInPage(createGate: typeof CreateGate, secret: string): void {
  addEventListener(secret, join, { once: true, capture: true })

  function join(event: Event) {
    event.stopImmediatePropagation()
    const door = (event as MouseEvent).relatedTarget!
    const bridge = createGate(door, 'to-page', 'to-bridge', { expose })
    denyWindows(url => bridge.call('openWindow', url))
    askFirst((permission, mediaTypes) => bridge.call('askPermission', permission, mediaTypes) as Promise<boolean>)
  }

  /** The members come as name, function, name, function… */
  function expose(name: string, ...members: unknown[]) {
    const methods: Record<string, unknown> = {}
    for (let i = 0; i < members.length; i += 2) methods[members[i] as string] = members[i + 1]
    Object.defineProperty(window, name, { value: Object.freeze(methods), enumerable: true })
  }

  function denyWindows(report: (url: string) => void) {
    const open = window.open
    window.open = (url = 'about:blank', target = '_blank', features) => {
      if (['_self', '_parent', '_top'].includes(target)) return open.call(window, url, target, features)
      report(new URL(url, document.baseURI).href)
      return null
    }
  }

  function askFirst(isGranted: (permission: string, mediaTypes?: string[]) => Promise<boolean>) {
    guard(globalThis.MediaDevices?.prototype, 'getUserMedia', (constraints: MediaStreamConstraints) =>
      isGranted('media', [...(constraints?.audio ? ['audio'] : []), ...(constraints?.video ? ['video'] : [])]),
    )
    guard(globalThis.Clipboard?.prototype, 'writeText', () => isGranted('clipboard-sanitized-write'))
    guard(globalThis.Clipboard?.prototype, 'write', () => isGranted('clipboard-sanitized-write'))
    guard(globalThis.Clipboard?.prototype, 'readText', () => isGranted('clipboard-read'))
    guard(globalThis.Clipboard?.prototype, 'read', () => isGranted('clipboard-read'))
  }

  function guard(owner: object | undefined, name: string, isGranted: (...values: never[]) => Promise<boolean>) {
    const original = owner && (Reflect.get(owner, name) as (...values: unknown[]) => unknown)
    if (!original) return
    const guarded = async function (this: unknown, ...values: never[]) {
      if (!(await isGranted(...values))) throw new DOMException('Permission denied', 'NotAllowedError')
      return original.apply(this, values)
    }
    Reflect.set(owner, name, guarded)
  }
}
