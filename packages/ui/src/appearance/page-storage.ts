export type PageStorage = Pick<Storage, 'getItem' | 'setItem'>

/** The storage that all windows of this device share; none where the browser denies it. */
export function pageStorage(): PageStorage | null {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null
  }
}

export function readText(storage: PageStorage | null, key: string): string | null {
  try {
    return storage?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** Whether the text was stored. */
export function writeText(storage: PageStorage | null, key: string, text: string): boolean {
  try {
    storage?.setItem(key, text)
    return storage !== null
  } catch {
    return false
  }
}
