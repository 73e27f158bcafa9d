const FIELD_LINE = 21
const FIELD_MAX = 4 * FIELD_LINE

/** Grows a text area with its text, up to four lines. */
export function fitField(field: HTMLTextAreaElement | null): void {
  if (!field) return
  field.style.height = `${FIELD_LINE}px`
  const wanted = Math.max(FIELD_LINE, field.scrollHeight)
  field.style.height = `${Math.min(wanted, FIELD_MAX)}px`
  field.style.overflowY = wanted > FIELD_MAX ? 'auto' : 'hidden'
}
