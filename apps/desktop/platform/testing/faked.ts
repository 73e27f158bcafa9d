import type { Listen } from '../desktop-shell.ts'
import type { ShellEvent } from '../shell-event.ts'

/**
 * A part of the shell as a test has it: whatever the host can only read, a test can set; a method can be replaced by
 * assigning another; and each `on…` has a `fire`.
 */
export type Faked<Part> = {
  -readonly [Key in keyof Part]: Part[Key] extends Listen<infer Event> ? ShellEvent<Event> : Part[Key]
}
