import { sha256Hex } from '../../sha256.ts'
import { DEFAULT_NETWORK, NETWORK_ORDER } from './fields.ts'
import type { AtomicReadEnvelope } from './requests.ts'

/** The same for two envelopes that ask LinkedIn the same. The server computes it too, so every byte is fixed. */
export const hashLinkedInAtomicReadProviderRequest = (envelope: AtomicReadEnvelope): Promise<string> =>
  sha256Hex(canonicalJson(providerEffectiveLinkedInRequestIdentity(envelope)))

/** Spells out a search's defaults, and removes order and repetition from its lists. */
export function providerEffectiveLinkedInRequestIdentity(envelope: AtomicReadEnvelope): AtomicReadEnvelope {
  if (envelope.operation !== 'search_people') return envelope
  const { network = DEFAULT_NETWORK, geoUrns, schools, currentCompanies, pastCompanies, ...rest } = envelope.input
  return {
    operation: 'search_people',
    input: {
      ...rest,
      network: NETWORK_ORDER.filter(code => network.some(given => given === code)),
      geoUrns: [...new Set(geoUrns)].sort(),
      schools: sortedIds(schools),
      currentCompanies: sortedIds(currentCompanies),
      pastCompanies: sortedIds(pastCompanies),
      page: rest.page ?? 1,
      pageCount: rest.pageCount ?? 1,
    },
  }
}

/** Compact JSON with keys in code-unit order. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`).join(',')}}`
}

const sortedIds = (ids: string[] | undefined) => ids && [...new Set(ids)].sort((a, b) => Number(a) - Number(b))
