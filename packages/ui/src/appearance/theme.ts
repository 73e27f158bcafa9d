import { DARK_QUERY, matchesMedia } from './media-query.ts'
import { pageStorage, readText, writeText, type PageStorage } from './page-storage.ts'

export const THEMES = ['light', 'dark', 'system'] as const
export type Theme = (typeof THEMES)[number]
export type ResolvedTheme = 'dark' | 'light'

export const DEFAULT_STORAGE_KEY = 'zenqo-theme'
export const DEFAULT_THEME: Theme = 'dark'
export const THEME_ATTRIBUTE = 'data-theme'

export const normalizeLocalTheme = (value: unknown): Theme | null => THEMES.find(theme => theme === value) ?? null

export function resolveLocalTheme(theme: Theme, systemPrefersDark: boolean): ResolvedTheme {
  if (theme !== 'system') return theme
  return systemPrefersDark ? 'dark' : 'light'
}

export const readLocalTheme = (storage: PageStorage | null, key: string, fallback: Theme): Theme =>
  normalizeLocalTheme(readText(storage, key)) ?? fallback

/** Whether the theme was stored. */
export const persistLocalTheme = (storage: PageStorage | null, key: string, theme: Theme): boolean =>
  writeText(storage, key, theme)

export function applyLocalTheme(
  element: Element,
  attribute: string,
  theme: Theme,
  systemPrefersDark: boolean,
): ResolvedTheme {
  const resolved = resolveLocalTheme(theme, systemPrefersDark)
  element.setAttribute(attribute, resolved)
  return resolved
}

/** Gives the page its stored theme before the first render, so that it never shows the wrong one. */
export function initializeLocalTheme(storageKey = DEFAULT_STORAGE_KEY, fallback = DEFAULT_THEME): ResolvedTheme {
  const theme = readLocalTheme(pageStorage(), storageKey, fallback)
  return applyLocalTheme(document.documentElement, THEME_ATTRIBUTE, theme, matchesMedia(DARK_QUERY))
}

/** Runs a change of the whole page's look at once, without every element gliding into it. */
export function withoutTransitions(action: () => void): void {
  const style = document.createElement('style')
  style.textContent = '*, *::before, *::after { transition: none !important }'
  document.head.append(style)
  action()
  // Reading a computed style makes the new look take effect while transitions are off.
  void getComputedStyle(document.documentElement).color
  setTimeout(() => style.remove(), 0)
}
