export const DARK_QUERY = '(prefers-color-scheme: dark)'
export const REDUCED_MOTION_QUERY = '(prefers-reduced-motion: reduce)'
export const REDUCED_TRANSPARENCY_QUERY = '(prefers-reduced-transparency: reduce)'

/** Whether the query holds now; false where the page has no media queries. */
export const matchesMedia = (query: string): boolean => mediaList(query)?.matches ?? false

export const mediaList = (query: string) => globalThis.matchMedia?.(query)
