/** Other properties could hide words: a quote has neither the widths nor the colours that the rules were made for. */
const MARKS = ['text-decoration', 'font-weight', 'font-style']
/** Of selectors with elements. More would be felt as a reply begins. */
const MAX_COMPARISONS = 500_000

/** Removes the style sheets, and gives the elements what marks their words: a struck-out value must not look valid. */
export function inlineMarks(body: HTMLElement): void {
  const styles = [...body.querySelectorAll('style')]
  for (const style of styles) style.remove()
  const rules = styles.flatMap(({ media, textContent }) => {
    const sheet = new CSSStyleSheet()
    if (!media) sheet.replaceSync(textContent)
    return [...sheet.cssRules].filter(rule => rule instanceof CSSStyleRule)
  })
  const elementCount = body.getElementsByTagName('*').length
  let comparisons = 0
  // The last declaration wins, and an element's own ones stay behind all others.
  for (const { selectorText, style } of rules.toReversed()) {
    const css = MARKS.filter(property => style.getPropertyValue(property))
      .map(property => `${property}:${style.getPropertyValue(property)};`)
      .join('')
    if (css) comparisons += elementCount
    if (!css || comparisons > MAX_COMPARISONS) continue
    for (const element of body.querySelectorAll(selectorText))
      element.setAttribute('style', css + (element.getAttribute('style') ?? ''))
  }
}
