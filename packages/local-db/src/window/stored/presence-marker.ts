/** In the page's storage, it tells a device that has opened the store before from one that begins. */
export const presenceKey = (dbName: string) => `${dbName}-presence`

export function hasOpenedBefore(dbName: string): boolean {
  try {
    return localStorage.getItem(presenceKey(dbName)) !== null
  } catch {
    return false
  }
}

export function rememberOpening(dbName: string) {
  try {
    localStorage.setItem(presenceKey(dbName), dbName)
  } catch {
    // The next start then counts as the first one.
  }
}
