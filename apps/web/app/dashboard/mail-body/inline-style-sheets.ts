/** Some newsletters have hundreds of rules for thousands of cells. */
const MAX_ADDED_LENGTH = 200_000

/**
 * Replaces the style sheets by declarations on the elements that they match, so that they apply to nothing else. Leaves out
 * media queries.
 */
export function inlineStyleSheets(body: HTMLElement): void {
  const added = new Map<Element, string>()
  let length = 0
  for (const style of body.querySelectorAll('style')) {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync(style.textContent)
    style.remove()
    for (const rule of sheet.cssRules) {
      if (!(rule instanceof CSSStyleRule)) continue
      for (const element of body.querySelectorAll(rule.selectorText)) {
        length += rule.style.cssText.length
        if (length > MAX_ADDED_LENGTH) break
        added.set(element, `${added.get(element) ?? ''}${rule.style.cssText} `)
      }
    }
  }
  for (const [element, css] of added) element.setAttribute('style', css + (element.getAttribute('style') ?? ''))
}
