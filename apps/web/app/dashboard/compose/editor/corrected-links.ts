import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { Extension } from '@tiptap/react'

/** An address, but none that a program has shortened. */
const ADDRESS = /^(?:https?:\/\/|www\.|[^\s/@]+@)(?!.*(?:…|\.{3}))\S*$/i

function dropCorrected(transactions: readonly Transaction[], { doc: former }: EditorState, { doc, tr }: EditorState) {
  if (doc.eq(former)) return null
  const mapping = new Mapping(transactions.flatMap(each => each.mapping.maps))
  former.descendants(({ marks, text = '', nodeSize }, start) => {
    const link = marks.find(({ type }) => type.name === 'link')
    if (!link || !ADDRESS.test(text)) return
    const [from, to] = [mapping.map(start, 1), mapping.map(start + nodeSize, -1)]
    // What is typed right behind a link isn't in it.
    const next = doc.resolve(to).nodeAfter
    const [behind = ''] = (next && !link.isInSet(next.marks) && next.text) || ''
    if (doc.textBetween(from, to, ' ', ' ') !== text || /[\w/?#&=%-]/.test(behind)) tr.removeMark(from, to, link)
  })
  return tr.docChanged ? tr : null
}

/**
 * A link that reads as an address would still lead to the former one after the user has corrected that. As text, the
 * recipient's program makes a link of what it reads.
 */
export const CorrectedLinks = Extension.create({
  name: 'correctedLinks',
  addProseMirrorPlugins: () => [new Plugin({ appendTransaction: dropCorrected })],
})
