import { Fragment, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Extension } from '@tiptap/react'

const withoutUnderline = (content: Fragment): Fragment =>
  Fragment.from(
    content.content.map(node => {
      if (!node.isText) return node.copy(withoutUnderline(node.content))
      const isLink = node.marks.some(({ type }) => type.name === 'link')
      return isLink ? node.mark(node.marks.filter(({ type }) => type.name !== 'underline')) : node
    }),
  )

/** Other programs underline their links, which would go on in what is typed behind a pasted one. */
export const PlainLinks = Extension.create({
  name: 'plainLinks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPasted: ({ content, openStart, openEnd }) => new Slice(withoutUnderline(content), openStart, openEnd),
      },
    }),
  ],
})
