import type { Holdable, Listen } from './desktop-shell.ts'

/** What goes out with an event: its own fields, without the way to hold it back. */
type Fired<Event> = Event extends Holdable
  ? keyof Event extends 'preventDefault'
    ? void
    : Omit<Event, 'preventDefault'>
  : Event

/** An `on…` method together with the way to fire it. */
export type ShellEvent<Event> = Listen<Event> & {
  /** Calls every listener; returns whether one of them prevented the default. */
  fire(event: Fired<Event>): boolean
}

export function createShellEvent<Event>(): ShellEvent<Event> {
  const listeners = new Set<{ callback: (event: Event) => void }>()
  const listen: Listen<Event> = callback => {
    const entry = { callback }
    listeners.add(entry)
    return () => listeners.delete(entry)
  }
  return Object.assign(listen, {
    fire(fields: Fired<Event>) {
      let isHeld = false
      // The very object goes out: the page that is announced is the one that its window has.
      const preventDefault = { value: () => (isHeld = true), configurable: true }
      const event = Object.defineProperty(fields ?? {}, 'preventDefault', preventDefault) as Event
      for (const listener of Array.from(listeners)) listener.callback(event)
      return isHeld
    },
  })
}
