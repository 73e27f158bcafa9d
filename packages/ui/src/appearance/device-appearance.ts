import { readText, writeText, type PageStorage } from './page-storage.ts'

export const DEVICE_APPEARANCE_KEY = 'zenqo-device-appearance'

export type TextSize = 'default' | 'large'

/** How a person wants the page on this device. */
export interface DeviceAppearance {
  readonly textSize: TextSize
  readonly reduceMotion: boolean
}

/** The stored choice. Whatever can't be read counts as not chosen. */
export function readDeviceAppearance(storage: PageStorage | null): DeviceAppearance {
  const stored = parseObject(readText(storage, DEVICE_APPEARANCE_KEY))
  return {
    textSize: stored['textSize'] === 'large' ? 'large' : 'default',
    reduceMotion: stored['reduceMotion'] === true,
  }
}

/** Whether the choice was stored. */
export const writeDeviceAppearance = (
  storage: PageStorage | null,
  { textSize, reduceMotion }: DeviceAppearance,
): boolean => writeText(storage, DEVICE_APPEARANCE_KEY, JSON.stringify({ textSize, reduceMotion }))

function parseObject(text: string | null): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text ?? '')
    return typeof value === 'object' && value !== null ? { ...value } : {}
  } catch {
    return {}
  }
}
