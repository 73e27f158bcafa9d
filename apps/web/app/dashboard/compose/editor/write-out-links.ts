import type { Editor } from '@tiptap/react'

/** For a channel without formats: the address of a named link stands behind it as text. */
export function writeOutLinks({ state: { tr, doc, schema }, view }: Editor): void {
  const link = schema.marks['link']!
  doc.descendants((node, start, parent, index) => {
    const { href } = link.isInSet(node.marks)?.attrs ?? {}
    const next = parent?.maybeChild(index + 1)
    const isEnd = !next || link.isInSet(next.marks)?.attrs['href'] !== href
    if (href && isEnd && !node.text?.includes(href)) tr.insertText(` (${href})`, tr.mapping.map(start + node.nodeSize))
  })
  tr.removeMark(0, tr.doc.content.size, link)
  if (tr.docChanged) view.dispatch(tr)
}
