import { isPainted, luminance, rgba } from './colors.ts'

export const HIGHLIGHT_ATTRIBUTE = 'data-zenqo-highlight'
const HIGHLIGHT_MAX_CHARS = 200
const NEAR_BLACK = 30
/** Black and white have equal contrast against this luminance. */
const INK_THRESHOLD = 0.179

const OWN_PROPERTIES = ['color', 'background', 'background-color', 'font-family', 'font-size']
const OWN_ATTRIBUTES = ['color', 'face', 'bgcolor']

/** The colour with which a short passage is highlighted. Large painted areas are layout, not highlights. */
export function highlightPaint(element: HTMLElement): string | null {
  if (element.localName === 'body') return null
  const paint =
    (element.hasAttribute('style') && element.style.backgroundColor) ||
    element.getAttribute('bgcolor') ||
    (element.localName === 'mark' ? 'yellow' : null)
  if (!paint || element.textContent.length > HIGHLIGHT_MAX_CHARS || element.querySelector('table, img')) return null
  return paint
}

/** Removes a mail's own colours and fonts, except for highlights. */
export function stripOwnStyling(body: HTMLElement): void {
  for (const element of [body, ...body.querySelectorAll<HTMLElement>('*')]) {
    const paint = highlightPaint(element)
    // Most elements have none, and reading `style` creates an object for each.
    if (element.hasAttribute('style')) for (const property of OWN_PROPERTIES) element.style.removeProperty(property)
    for (const attribute of OWN_ATTRIBUTES) element.removeAttribute(attribute)
    if (!paint) continue
    element.style.setProperty('background-color', paint, 'important')
    element.setAttribute(HIGHLIGHT_ATTRIBUTE, '')
  }
}

/** After layout: gives each highlight black or white ink, and drops those that were only a page colour. */
export function keepHighlightsLegible(doc: Document): void {
  // All reads come first; a read after each write would recalculate the styles every time.
  const highlights = [...doc.querySelectorAll<HTMLElement>(`[${HIGHLIGHT_ATTRIBUTE}]`)].map(element => ({
    element,
    color: rgba(getComputedStyle(element).backgroundColor),
  }))
  for (const { element, color } of highlights) {
    if (isPainted(color) && Math.max(color[0], color[1], color[2]) > NEAR_BLACK) {
      element.style.setProperty('color', luminance(color) > INK_THRESHOLD ? '#000000' : '#ffffff', 'important')
    } else {
      element.style.removeProperty('background-color')
      element.removeAttribute(HIGHLIGHT_ATTRIBUTE)
    }
  }
}
