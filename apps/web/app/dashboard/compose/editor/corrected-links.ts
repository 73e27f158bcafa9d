import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { Extension } from '@tiptap/react'

/** An address, also a half-written one, but none that a program has shortened. */
const ADDRESS = /^(?:https?:\/\/|[^\s/@]+@)(?!.*(?:…|\.{3}))\S*$/i
const ADDRESS_START = /^[\w.~%&=?#:+/-]*/
const FINAL_MARKS = /[^\w/=-]+$/

const hrefOf = (address: string) => (address.includes('://') ? address : `mailto:${address}`)

/** What an address has behind the text that is shown, such as a customer's number, is kept. */
function correctHref(href: string, former: string, next: string): string {
  const hidden = href.startsWith(hrefOf(former)) ? href.slice(hrefOf(former).length) : ''
  return hrefOf(next) + (hidden === '/' ? '' : hidden)
}

function followText(transactions: readonly Transaction[], { doc: former }: EditorState, { doc, tr }: EditorState) {
  if (doc.eq(former)) return null
  const mapping = new Mapping(transactions.flatMap(each => each.mapping.maps))
  former.descendants((node: Node, start: number, parent: Node | null, index: number) => {
    const link = node.marks.find(({ type }) => type.name === 'link')
    if (!link || !ADDRESS.test(node.text!)) return
    // A letter that is typed behind a link isn't in it.
    const next = parent!.maybeChild(index + 1)
    const [behind] = ADDRESS_START.exec((next && !link.type.isInSet(next.marks) && next.text) || '')!
    const linkEnd = start + node.nodeSize
    const [from, edge, to] = [mapping.map(start, 1), mapping.map(linkEnd, -1), mapping.map(linkEnd + behind.length)]
    const textBetween = (from: number, to: number) => doc.textBetween(from, to, ' ', ' ')
    const text = textBetween(from, edge) + textBetween(edge, to).replace(FINAL_MARKS, '')
    const isCorrected = text !== node.text && textBetween(from, to) !== node.text + behind && ADDRESS.test(text)
    // A link that came with the change stays as it was set.
    if (!isCorrected || !doc.rangeHasMark(from, edge, link) || doc.rangeHasMark(edge, to, link.type)) return
    const href = correctHref(link.attrs['href'], node.text!, text)
    tr.addMark(from, from + text.length, link.type.create({ href }))
  })
  return tr.docChanged ? tr : null
}

/** A link that reads as an address would still lead to the former one after the user has corrected it. */
export const CorrectedLinks = Extension.create({
  name: 'correctedLinks',
  addProseMirrorPlugins: () => [new Plugin({ appendTransaction: followText })],
})
