import { asError } from '../../engine/as-error.ts'

export interface StoreProbe {
  /** Null when the names can't be listed. */
  canonicalPresent: boolean | null
  allNames: string[]
  /** They look like ours, and nothing reads them. */
  unexpectedZenqoNames: string[]
  error: string | null
}

/** Looks which databases the page's storage has. */
export async function probeStoreDatabases(canonical: string, simpleName: string): Promise<StoreProbe> {
  const unknown = { canonicalPresent: null, allNames: [], unexpectedZenqoNames: [] }
  if (!globalThis.indexedDB?.databases) return { ...unknown, error: 'This page can not list its databases.' }
  try {
    const allNames = (await indexedDB.databases()).flatMap(({ name }) => name || [])
    const isSuspicious = (name: string) => name !== canonical && (name.includes('zenqo') || name.includes(simpleName))
    return {
      canonicalPresent: allNames.includes(canonical),
      allNames,
      unexpectedZenqoNames: allNames.filter(isSuspicious),
      error: null,
    }
  } catch (error) {
    return { ...unknown, error: asError(error).message }
  }
}
