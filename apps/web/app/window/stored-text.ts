/** One key of the page's storage. Where storage is denied it reads as missing and writes do nothing. */
export function storedText(area: 'localStorage' | 'sessionStorage', key: string) {
  function read(): string | null {
    try {
      return globalThis[area].getItem(key)
    } catch {
      return null
    }
  }
  /** Null removes the key. Returns whether it worked. */
  function write(text: string | null): boolean {
    try {
      if (text === null) globalThis[area].removeItem(key)
      else globalThis[area].setItem(key, text)
      return true
    } catch {
      return false
    }
  }
  function take(): string | null {
    const text = read()
    write(null)
    return text
  }
  return { read, write, take }
}
