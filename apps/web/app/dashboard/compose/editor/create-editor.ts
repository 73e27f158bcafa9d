import { Image } from '@tiptap/extension-image'
import { Placeholder } from '@tiptap/extensions'
import { Editor, Extension, InputRule, type Mark, type Node, PasteRule } from '@tiptap/react'
import type { ResolvedPos } from '@tiptap/pm/model'
import { StarterKit } from '@tiptap/starter-kit'
import { editableHtml } from './mail-lines.ts'
import { pastedHtml, pastedLines, pastedPlain } from './pasted-content.ts'

/** A link keeps only its address: a pasted `class` could lay it over the whole application. */
const restrictLink = (link: Mark) =>
  link.extend({ addAttributes: () => ({ href: { default: null } }), addPasteRules: () => [] })

/** A saved draft may end in a space, before the next word. */
const keepSpaces = (paragraph: Node) =>
  paragraph.extend({ parseHTML: () => [{ tag: 'p[style*="pre-wrap"]', preserveWhitespace: true }, { tag: 'p' }] })

const isSpaced = (match: readonly string[]) => /^\s|\s$/.test(match.at(-1)!)

/** "*New*" is a format, and "3 * 4 * 2" a sum. */
const keepSigns = (mark: Mark) =>
  mark.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      return rules.map(
        ({ find, handler }) =>
          new InputRule({ find, handler: found => (isSpaced(found.match) ? null : handler(found)) }),
      )
    },
    addPasteRules() {
      const rules = this.parent?.() ?? []
      return rules.map(
        ({ find, handler }) =>
          new PasteRule({ find, handler: found => (isSpaced(found.match) ? null : handler(found)) }),
      )
    },
  })
const SIGNED = ['bold', 'code', 'italic', 'strike']

/** Who types the marker of each line gets a list with the first, which marks the others by itself. */
const dropTypedMarker = new InputRule({
  find: /^(\d+\.|[-+*])\s$/,
  handler({ state, range, match }) {
    const place = state.doc.resolve(range.from)
    const [list, item] = [place.node(-2), place.index(-2)]
    const isMarked = place.index(-1) === 0 && list && markOf(list, item) === match[0].replace(/[+*]/, '-')
    if (!isMarked) return null
    state.tr.delete(range.from, range.to)
  },
})

/** Dashes below a numbered point are points of their own, one level lower. */
const bulletBelowNumber = new InputRule({
  find: /^[-+*]\s$/,
  handler({ state, range, chain }) {
    const place = state.doc.resolve(range.from)
    const isNumbered = place.index(-1) === 0 && place.node(-2)?.type.name === 'orderedList'
    if (!isNumbered || place.index(-2) === 0 || place.parent.content.size > range.to - range.from) return null
    chain().deleteRange(range).sinkListItem('listItem').toggleBulletList().run()
  },
})

/** The numbered point below which the dash of this place stands. */
function numberAbove(place: ResolvedPos): { list: DocumentNode; item: number } | null {
  const list = place.depth > 4 && place.node(-2).type.name === 'bulletList' ? place.node(-4) : null
  return list?.type.name === 'orderedList' ? { list, item: place.index(-4) } : null
}

/** The next number leads out of the dashes. */
const numberAfterBullets = new InputRule({
  find: /^\d+\.\s$/,
  handler({ state, range, match, chain }) {
    const above = numberAbove(state.doc.resolve(range.from))
    if (!above || markOf(above.list, above.item + 1) !== match[0]) return null
    chain().deleteRange(range).liftListItem('listItem').run()
  },
})

const TypedMarkers = Extension.create({
  name: 'typedMarkers',
  // Before the kit's, which would lead from an empty dash only to the next number.
  priority: 1000,
  addInputRules: () => [dropTypedMarker, bulletBelowNumber, numberAfterBullets],
  addKeyboardShortcuts: () => ({
    Enter({ editor }) {
      const { $from, empty } = editor.state.selection
      const above = numberAbove($from)
      if (!empty || $from.parent.content.size > 0 || !above) return false
      // In the middle of the points, another number follows.
      const isLastDash = $from.index(-2) === $from.node(-2).childCount - 1
      if (!isLastDash || above.item < above.list.childCount - 1) return false
      return editor.chain().liftListItem('listItem').liftListItem('listItem').run()
    },
  }),
})

const MailKit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map(part => {
      if (part.name === 'paragraph') return keepSpaces(part as Node)
      if (SIGNED.includes(part.name)) return keepSigns(part as Mark)
      return part.name === 'link' ? restrictLink(part as Mark) : part
    })
  },
}).configure({
  heading: { levels: [1, 2, 3] },
  // It would add a paragraph at the first focus, which counts as an edit.
  trailingNode: false,
  link: {
    autolink: false,
    linkOnPaste: false,
    openOnClick: false,
    HTMLAttributes: { class: 'text-brand underline', target: '_blank', rel: 'noopener noreferrer' },
  },
})

interface EditorOptions {
  html: string
  className: string
  placeholder: () => string
  /** Whether the channel has no formats now. What is typed and pasted is text then. */
  isPlain?: () => boolean
  onChange: (editor: Editor) => void
}

export const createEditor = ({ html, className, placeholder, isPlain = () => false, onChange }: EditorOptions) =>
  new Editor({
    content: editableHtml(html),
    // The library removes its style sheet with one editor while another still needs it; compose.css has those rules.
    injectCSS: false,
    extensions: [
      MailKit,
      TypedMarkers,
      Image.configure({ inline: true, allowBase64: true }),
      Placeholder.configure({ placeholder }),
    ],
    editorProps: {
      transformPastedHTML: html => (isPlain() ? pastedPlain(html) : pastedHtml(html)),
      clipboardTextParser: pastedLines,
      // Before the rules that turn "# " into a heading.
      handleTextInput({ dispatch }, _from, _to, _text, insertion) {
        if (isPlain()) dispatch(insertion())
        return isPlain()
      },
      // HTML would lose the space at the end of a copied word, and only that has the address of a link.
      handlePaste(view, { clipboardData }) {
        const hasLink = /<a\s/i.test(clipboardData?.getData('text/html') ?? '')
        const text = isPlain() && !hasLink && clipboardData?.getData('text/plain')
        return text ? view.pasteText(text) : false
      },
      attributes: { class: className, role: 'textbox', 'aria-multiline': 'true', 'aria-label': 'Message' },
    },
    // Blank lines would be doubled in copied text.
    coreExtensionOptions: { clipboardTextSerializer: { blockSeparator: '\n' } },
    onUpdate: ({ editor }) => onChange(editor),
  })

type DocumentNode = Editor['state']['doc']

/** A typed "15. January" is a list too, and must not lose its day. */
function markOf({ type, attrs }: DocumentNode, index: number): string {
  if (type.name === 'orderedList') return `${attrs['start'] + index}. `
  return type.name === 'bulletList' ? '- ' : ''
}

/** An emoji of another program can be an image with the emoji as its text. */
const leafText = ({ type, attrs }: DocumentNode): string => (type.name === 'hardBreak' ? '\n' : (attrs['alt'] ?? ''))

const linesOf = (node: DocumentNode): string =>
  node.isTextblock
    ? node.textBetween(0, node.content.size, '\n', leafText)
    : node.children.map((child, index) => markOf(node, index) + linesOf(child)).join('\n')

/** The text with one line a block. */
export const docProseText = (document: DocumentNode): string => linesOf(document).trim()
