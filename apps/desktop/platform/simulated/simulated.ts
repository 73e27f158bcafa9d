import type { Listen } from '../desktop-shell.ts'
import type { ShellEvent } from '../shell-event.ts'

/**
 * A part of the shell that is kept as state, for the code that simulates the system: whatever the host can only read can be set;
 * a method can be replaced by assigning another; and each `on…` has a `fire`.
 */
export type Simulated<Part> = {
  -readonly [Key in keyof Part]: Part[Key] extends Listen<infer Event> ? ShellEvent<Event> : Part[Key]
}
