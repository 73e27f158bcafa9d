const EDGES = [
  { first: 'firstChild', next: 'nextSibling', margin: 'marginTop' },
  { first: 'lastChild', next: 'previousSibling', margin: 'marginBottom' },
] as const

/** Removes the space above the first and below the last words, which would add to that of the message around them. */
export function trimOuterMargins(body: HTMLElement): void {
  for (const { first, next, margin } of EDGES) {
    let node: Node | null = body[first]
    while (node) {
      if (node instanceof HTMLElement) {
        node.style[margin] = '0'
        node = node[first]
      } else if (node.textContent?.trim()) break
      else node = node[next]
    }
  }
}
