const FIELDS = 'input:not([type=file], [type=checkbox], [tabindex="-1"]), textarea, [contenteditable=true]'

/**
 * Tab leads from a line of text to the next field: on a button or checkbox between them, the next word that is typed would
 * press it.
 */
export function tabToField(event: KeyboardEvent, composer: HTMLElement) {
  const field = event.target
  if (event.key !== 'Tab' || event.shiftKey || event.defaultPrevented || event.isComposing) return
  if (!(field instanceof HTMLInputElement) || field.type !== 'text') return
  const fields = [...composer.querySelectorAll<HTMLElement>(FIELDS)].filter(element => element.checkVisibility())
  const next = fields.includes(field) && fields[fields.indexOf(field) + 1]
  if (!next) return
  event.preventDefault()
  next.focus()
}
