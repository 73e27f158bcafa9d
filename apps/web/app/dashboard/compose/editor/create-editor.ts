import { Image } from '@tiptap/extension-image'
import { Placeholder } from '@tiptap/extensions'
import { Editor, InputRule, type Mark, type Node, PasteRule } from '@tiptap/react'
import { StarterKit } from '@tiptap/starter-kit'
import { CopiedLines, isBeforeText } from './copied-lines.ts'
import { CorrectedLinks } from './corrected-links.ts'
import { KeptMarks } from './kept-marks.ts'
import { indentAtStart, listByDash, listByNumber, showLetters, unselectable } from './list-kit.ts'
import { editableHtml } from './mail-lines.ts'
import { separateColumns } from './pasted-columns.ts'
import { pastedHtml, pastedLines, pastedPlain } from './pasted-content.ts'
import { PlainLinks } from './plain-links.ts'
import { markOf, TypedLists } from './typed-lists.ts'
import { UndoSteps } from './undo-steps.ts'

/** A link keeps only its address: a pasted `class` could lay it over the whole application. */
const restrictLink = (link: Mark) =>
  link.extend({ addAttributes: () => ({ href: { default: null } }), addPasteRules: () => [] })

/** A saved draft may end in a space, before the next word. */
const keepSpaces = (paragraph: Node) =>
  paragraph.extend({ parseHTML: () => [{ tag: 'p[style*="pre-wrap"]', preserveWhitespace: true }, { tag: 'p' }] })

/** "*New*" is a format, "3 * 4 * 2" a sum, and "__.__.____" a date to fill in. */
const unlessSpaced =
  <Found extends { match: readonly string[] }>(format: (found: Found) => void | null) =>
  (found: Found) =>
    /^\s|\s$|^[^\p{L}\p{N}]*$/u.test(found.match.at(-1)!) ? null : format(found)

const keepSigns = (mark: Mark) =>
  mark.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      return rules.map(({ find, handler }) => new InputRule({ find, handler: unlessSpaced(handler) }))
    },
    addPasteRules() {
      const rules = this.parent?.() ?? []
      return rules.map(({ find, handler }) => new PasteRule({ find, handler: unlessSpaced(handler) }))
    },
  })
const SIGNED = ['bold', 'code', 'italic', 'strike']

/** A sign that begins a line belongs to the text, as in "> 20 guests", "# 3" and "----- cut here -----". */
const TYPED_AS_TEXT = ['blockquote', 'heading', 'horizontalRule']

const MailKit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map(part => {
      if (part.name === 'paragraph') return keepSpaces(part as Node)
      if (part.name === 'orderedList') return unselectable(showLetters(listByNumber(part as Node)))
      if (part.name === 'bulletList') return unselectable(listByDash(part as Node))
      if (part.name === 'listItem') return indentAtStart(part as Node)
      if (TYPED_AS_TEXT.includes(part.name)) return (part as Node).extend({ addInputRules: () => [] })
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
      TypedLists,
      CopiedLines,
      CorrectedLinks,
      KeptMarks,
      PlainLinks,
      UndoSteps,
      Image.configure({ inline: true, allowBase64: true }),
      Placeholder.configure({ placeholder }),
    ],
    editorProps: {
      transformPastedHTML: (html, { state }) =>
        isPlain() ? pastedPlain(html) : pastedHtml(html, isBeforeText(state.selection)),
      clipboardTextParser: pastedLines,
      // Before the rules that turn "- " into a list.
      handleTextInput({ dispatch }, _from, _to, _text, insertion) {
        if (isPlain()) dispatch(insertion())
        return isPlain()
      },
      // HTML would lose the space at the end of a copied word, and only that has the address of a link. Without it the list's
      // own handler would make "5. Holt" of "V. Holt".
      handlePaste(view, { clipboardData }) {
        const html = clipboardData?.getData('text/html') ?? ''
        const isText = isPlain() ? !/<a\s/i.test(html) : html.trim() === ''
        const text = clipboardData?.getData('text/plain') ?? ''
        if (isText) return text !== '' && view.pasteText(text)
        const separated = separateColumns(html, text)
        return separated !== null && view.pasteHTML(separated)
      },
      attributes: { class: className, role: 'textbox', 'aria-multiline': 'true', 'aria-label': 'Message' },
    },
    // Blank lines would be doubled in copied text.
    coreExtensionOptions: { clipboardTextSerializer: { blockSeparator: '\n' } },
    onUpdate: ({ editor }) => onChange(editor),
  })

type DocumentNode = Editor['state']['doc']

/** An emoji of another program can be an image with the emoji as its text. */
const leafText = ({ type, attrs }: DocumentNode): string => (type.name === 'hardBreak' ? '\n' : (attrs['alt'] ?? ''))

const linesOf = (node: DocumentNode): string =>
  node.isTextblock
    ? node.textBetween(0, node.content.size, '\n', leafText)
    : node.children.map((child, index) => markOf(node, index) + linesOf(child)).join('\n')

/** The text with one line a block. */
export const docProseText = (document: DocumentNode): string => linesOf(document).trim()
