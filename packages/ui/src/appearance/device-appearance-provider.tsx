import { createContext, use, useCallback, useLayoutEffect, useMemo, useState, type ReactNode } from 'react'
import {
  DEVICE_APPEARANCE_KEY,
  readDeviceAppearance,
  writeDeviceAppearance,
  type DeviceAppearance,
  type TextSize,
} from './device-appearance.ts'
import { REDUCED_MOTION_QUERY, REDUCED_TRANSPARENCY_QUERY } from './media-query.ts'
import { useMediaQuery } from './use-media-query.ts'
import { pageStorage } from './page-storage.ts'

const SAVE_ERROR = 'This choice applies now, but could not be saved on this device.'
const ATTRIBUTES = ['data-text-size', 'data-motion', 'data-transparency'] as const

interface DeviceAppearanceState extends DeviceAppearance {
  readonly systemReduceMotion: boolean
  readonly saveError: string | null
  readonly setTextSize: (size: TextSize) => void
  readonly setReduceMotion: (reduce: boolean) => void
}

const DeviceAppearanceContext = createContext<DeviceAppearanceState | null>(null)

/** Gives the page the text size and the motion that the person chose on this device, for as long as it is mounted. */
export function DeviceAppearanceProvider({ children }: { children?: ReactNode }) {
  const [appearance, setAppearance] = useState(() => readDeviceAppearance(pageStorage()))
  const [saveError, setSaveError] = useState<string | null>(null)
  const systemReduceMotion = useMediaQuery(REDUCED_MOTION_QUERY)
  const systemReduceTransparency = useMediaQuery(REDUCED_TRANSPARENCY_QUERY)
  const { textSize, reduceMotion } = appearance

  useLayoutEffect(() => restoreAttributesLater(document.documentElement), [])

  useLayoutEffect(() => {
    const root = document.documentElement
    root.setAttribute('data-text-size', textSize)
    root.setAttribute('data-motion', systemReduceMotion || reduceMotion ? 'reduced' : 'default')
    root.setAttribute('data-transparency', systemReduceTransparency ? 'reduced' : 'default')
  }, [textSize, reduceMotion, systemReduceMotion, systemReduceTransparency])

  useLayoutEffect(() => {
    const follow = (event: StorageEvent) => {
      // A storage that was cleared as a whole reports no key.
      if (event.key === DEVICE_APPEARANCE_KEY || event.key === null) setAppearance(readDeviceAppearance(pageStorage()))
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  const save = useCallback((next: DeviceAppearance) => {
    setAppearance(next)
    setSaveError(writeDeviceAppearance(pageStorage(), next) ? null : SAVE_ERROR)
  }, [])

  const state = useMemo<DeviceAppearanceState>(
    () => ({
      textSize,
      reduceMotion,
      systemReduceMotion,
      saveError,
      setTextSize: size => save({ textSize: size, reduceMotion }),
      setReduceMotion: reduce => save({ textSize, reduceMotion: reduce }),
    }),
    [textSize, reduceMotion, systemReduceMotion, saveError, save],
  )
  return <DeviceAppearanceContext value={state}>{children}</DeviceAppearanceContext>
}

export function useDeviceAppearance(): DeviceAppearanceState {
  const state = use(DeviceAppearanceContext)
  if (!state) throw new Error('Device appearance requires its product provider.')
  return state
}

/** Remembers the root's attributes, and returns a function that restores them. */
function restoreAttributesLater(root: Element): () => void {
  const before = ATTRIBUTES.map(name => [name, root.getAttribute(name)] as const)
  return () => {
    for (const [name, value] of before) {
      if (value === null) root.removeAttribute(name)
      else root.setAttribute(name, value)
    }
  }
}
