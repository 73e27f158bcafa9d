/** Keeps Tab inside a modal layer: it wraps around at the ends, since keys pressed behind it would act on the page. */
export function wrapTab(event: KeyboardEvent, layer: HTMLElement) {
  const stops = [...layer.querySelectorAll<HTMLElement>('button, input, [contenteditable], [tabindex]')].filter(
    element => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  )
  if (event.shiftKey) stops.reverse()
  if (document.activeElement !== stops.at(-1) && document.activeElement !== layer) return
  event.preventDefault()
  event.stopImmediatePropagation()
  stops[0]?.focus()
}
