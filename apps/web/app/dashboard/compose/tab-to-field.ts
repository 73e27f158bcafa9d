const FIELDS = 'input:not([type=file], [type=checkbox]), textarea, [contenteditable=true]'

export function nextField(field: HTMLElement, composer: Element): HTMLElement | undefined {
  const fields = [...composer.querySelectorAll<HTMLElement>(FIELDS)].filter(element => element.checkVisibility())
  return fields.includes(field) ? fields[fields.indexOf(field) + 1] : undefined
}

/**
 * Tab leads from a line of text to the next field: on a button or checkbox between them, the next word that is typed would
 * press it.
 */
export function tabToField(event: KeyboardEvent, composer: HTMLElement) {
  const field = event.target
  if (event.key !== 'Tab' || event.shiftKey || event.defaultPrevented || event.isComposing) return
  if (!(field instanceof HTMLInputElement) || field.type !== 'text') return
  const next = nextField(field, composer)
  if (!next) return
  event.preventDefault()
  next.focus()
}
