import type { Stop } from '@zenqo/contracts/time.ts'

/** Has the host ask before the window closes or reloads, while something on any page bears the mark "data-unsaved-input". */
export function vetoUnload(): Stop {
  const veto = (event: Event) => document.querySelector('[data-unsaved-input]') && event.preventDefault()
  window.addEventListener('beforeunload', veto)
  return () => window.removeEventListener('beforeunload', veto)
}
