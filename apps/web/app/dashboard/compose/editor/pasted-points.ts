const MARKER = '[style*="mso-list:Ignore"]'
const LIST_NUMBER = /^\(?\d+[.)]$/

/** Some word processors copy a point as a paragraph that begins with its marker. A heading stays one, with its number. */
export function joinPoints(body: HTMLElement): void {
  /** By level, from the outermost. */
  let lists: (HTMLElement | undefined)[] = []
  for (const line of body.querySelectorAll(`p:has(${MARKER})`)) {
    if (line.previousElementSibling !== lists.find(Boolean)) lists = []
    const level = Number(/level(\d)/.exec(line.getAttribute('style') ?? '')?.[1] ?? 1)
    lists.splice(level + 1)
    const outer = lists.slice(0, level).findLast(Boolean)

    const marker = line.querySelector(MARKER)!
    const label = marker.textContent.trim()
    // The text may refer to "1.2" or "b)", which a list of its own would not show.
    if (/\d\.\d/.test(label) || (!outer && /[\d.)]$/.test(label) && !LIST_NUMBER.test(label))) continue
    marker.remove()

    const [, number, letter] = /(\d+)[.)]?$|^\(?([a-z])[a-z]*[.)]$/i.exec(label) ?? []
    const tag = number || letter ? 'ol' : 'ul'
    let list = lists[level]
    if (list?.localName !== tag) {
      list = body.ownerDocument.createElement(tag)
      if (number) list.setAttribute('start', number)
      if (letter) list.setAttribute('type', letter)
      if (outer) outer.lastElementChild!.append(list)
      else line.before(list)
    }
    lists[level] = list
    list.appendChild(body.ownerDocument.createElement('li')).append(line)
  }
}

/** A word processor in the browser copies each point as a list of its own that tells its level. */
export function nestPoints(body: HTMLElement): void {
  /** The last point of each level, from the outermost. */
  let points: HTMLElement[] = []
  let end: Element | null = null
  for (const point of body.querySelectorAll<HTMLElement>('li[data-aria-level]')) {
    const list = point.parentElement!
    const block = list.parentElement === body ? list : list.parentElement!
    if (block.previousElementSibling !== end) points = []
    points.splice(Number(point.dataset['ariaLevel']) - 1)
    const outer = points.at(-1)
    if (outer?.lastElementChild?.localName === list.localName) outer.lastElementChild.append(point)
    else outer?.append(list)
    points.push(point)
    if (outer) block.remove()
    else end = block
  }
}
