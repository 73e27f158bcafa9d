/** Messages from the provider's own scripts in a page to the host. */
export type FromPage =
  | { kind: 'invoke'; id: number; channel: string; values: unknown[] }
  | { kind: 'send'; channel: string; values: unknown[] }
  | { kind: 'permission'; id: number; permission: string; mediaTypes?: string[] }
  /** The page wants a window of its own. */
  | { kind: 'open-window'; url: string }
  /** The page wants to go to an address that the browser would not ask a server for. */
  | { kind: 'navigate'; url: string }
  /** The window was resized, hidden or shown, by whatever means. */
  | { kind: 'window-changed' }
  | { kind: 'bridge-failed'; message: string }

/** Messages from the host to those scripts. */
export type ToPage =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'push'; channel: string; value: unknown }
