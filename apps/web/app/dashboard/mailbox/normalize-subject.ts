export const PREFIX_RE = /^(re|fwd?)\s*:\s*/i
const NO_SUBJECT = '(no subject)'

/** Reduces stacked reply and forward prefixes to one; the first decides which. */
export function normalizeSubject(raw: string | null | undefined): string {
  let rest = raw?.trim() ?? ''
  const first = PREFIX_RE.exec(rest)?.[1]
  while (PREFIX_RE.test(rest)) rest = rest.replace(PREFIX_RE, '')
  if (!rest) return NO_SUBJECT
  if (!first) return rest
  return `${first.toLowerCase() === 're' ? 'Re' : 'Fwd'}: ${rest}`
}
