import { createContext, use, useCallback, useLayoutEffect, useMemo, useState, type ReactNode } from 'react'
import { DARK_QUERY } from './media-query.ts'
import { useMediaQuery } from './use-media-query.ts'
import { pageStorage } from './page-storage.ts'
import {
  applyLocalTheme,
  DEFAULT_STORAGE_KEY,
  DEFAULT_THEME,
  normalizeLocalTheme,
  persistLocalTheme,
  readLocalTheme,
  resolveLocalTheme,
  THEME_ATTRIBUTE,
  THEMES,
  withoutTransitions,
  type ResolvedTheme,
  type Theme,
} from './theme.ts'

export interface ThemeState {
  /** What the person chose. */
  readonly theme: Theme
  /** What the page shows. */
  readonly resolvedTheme: ResolvedTheme
  readonly systemTheme: ResolvedTheme
  readonly themes: readonly Theme[]
  readonly setTheme: (theme: string) => void
}

const ThemeContext = createContext<ThemeState | null>(null)

interface ThemeProviderProps {
  children?: ReactNode
  /** Where the root element holds the resolved theme. Default: "data-theme". */
  attribute?: string
  /** Default: "dark". */
  defaultTheme?: Theme
  /** Whether "system" can be chosen. Default: true. */
  enableSystem?: boolean
  /** Default: "zenqo-theme". */
  storageKey?: string
  /** Whether a change of theme happens in one step, without transitions. Default: false. */
  disableTransitionOnChange?: boolean
}

/** Keeps the page in the theme that the person chose on this device. */
export function ThemeProvider({
  children,
  attribute = THEME_ATTRIBUTE,
  defaultTheme = DEFAULT_THEME,
  enableSystem = true,
  storageKey = DEFAULT_STORAGE_KEY,
  disableTransitionOnChange = false,
}: ThemeProviderProps) {
  const [theme, setCurrent] = useState(() => readLocalTheme(pageStorage(), storageKey, defaultTheme))
  const systemPrefersDark = useMediaQuery(DARK_QUERY)

  useLayoutEffect(() => {
    const apply = () => void applyLocalTheme(document.documentElement, attribute, theme, systemPrefersDark)
    if (disableTransitionOnChange) withoutTransitions(apply)
    else apply()
  }, [attribute, disableTransitionOnChange, systemPrefersDark, theme])

  const setTheme = useCallback(
    (value: string) => {
      const next = normalizeLocalTheme(value)
      if (!next || (next === 'system' && !enableSystem)) return
      persistLocalTheme(pageStorage(), storageKey, next)
      setCurrent(next)
    },
    [enableSystem, storageKey],
  )

  const state = useMemo(() => themeState(theme, systemPrefersDark, setTheme), [theme, systemPrefersDark, setTheme])
  return <ThemeContext value={state}>{children}</ThemeContext>
}

/** The page's theme; without a provider the default one, which can't be changed. */
export function useTheme(): ThemeState {
  const systemPrefersDark = useMediaQuery(DARK_QUERY)
  return use(ThemeContext) ?? themeState(DEFAULT_THEME, systemPrefersDark, () => {})
}

const themeState = (theme: Theme, systemPrefersDark: boolean, setTheme: ThemeState['setTheme']): ThemeState => ({
  theme,
  resolvedTheme: resolveLocalTheme(theme, systemPrefersDark),
  systemTheme: systemPrefersDark ? 'dark' : 'light',
  themes: THEMES,
  setTheme,
})
