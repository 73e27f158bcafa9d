/** Null for a text that is no address. Without `base` it has to be an absolute one. */
export const parseUrl = (text: string | null | undefined, base?: string): URL | null =>
  typeof text === 'string' && URL.canParse(text, base) ? new URL(text, base) : null
