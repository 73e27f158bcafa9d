import { useSyncExternalStore } from 'react'
import type { Scheme } from './mail-look.ts'

export const themeNow = (): Scheme => (document.documentElement.dataset['theme'] === 'light' ? 'light' : 'dark')

function subscribe(onChange: () => void) {
  const observer = new MutationObserver(onChange)
  observer.observe(document.documentElement, { attributeFilter: ['data-theme', 'class'] })
  return () => observer.disconnect()
}

/** The colour scheme that the page is shown in. */
export const useScheme = () => useSyncExternalStore(subscribe, themeNow)
