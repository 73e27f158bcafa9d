/**
 * Lists the map's lenses and turns an address parameter into one of them, with 'people' for null
 * or an unknown id.
 */
export const LENS_ORDER = [
  { id: 'people', label: 'People' },
  { id: 'heat', label: 'Heat' },
  { id: 'moved', label: 'Moved' },
] as const
export type Lens = (typeof LENS_ORDER)[number]['id']

/** Ids that old links may still carry. */
const LEGACY_LENS = new Map<string | null, Lens>([
  ['all', 'people'],
  ['changes', 'moved'],
  ['groups', 'people'],
])

export const isLensId = (value: unknown): value is Lens => LENS_ORDER.some(({ id }) => id === value)

/**
 * Being a Map, LEGACY_LENS finds no inherited names such as 'constructor'.
 */
export const parseLens = (text: string | null): Lens => (isLensId(text) ? text : (LEGACY_LENS.get(text) ?? 'people'))
