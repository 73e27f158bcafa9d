/** Null for a text that is no absolute address. */
export const parseUrl = (text: string | null | undefined): URL | null =>
  text && URL.canParse(text) ? new URL(text) : null
