/** The text nodes under a root in document order, at most `limit` of them. */
export function* textNodes(root: HTMLElement, limit = Infinity): Generator<Text> {
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let count = 0; count < limit && walker.nextNode(); count++) yield walker.currentNode as Text
}

/** Whether a text node is something to read, as opposed to white space or source code. */
export const isProse = (node: Text) =>
  node.data.trim() !== '' && node.parentElement?.closest('style, script, title') === null

export const hasArea = ({ width, height }: DOMRect) => width > 0 && height > 0

/** The non-empty layout boxes of a text node. Pass one range for many nodes: a document tracks each live range. */
export function boxesOf(node: Text, range: Range): DOMRect[] {
  range.selectNodeContents(node)
  return [...range.getClientRects()].filter(hasArea)
}
