import { type Editor, useEditorState } from '@tiptap/react'
import { BubbleMenu } from '@tiptap/react/menus'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import { promptLink } from '../link-prompt.ts'

const HEADING_LEVELS = [1, 2, 3] as const
const BUBBLE_PLACEMENT = { placement: 'top', offset: 8, strategy: 'fixed' } as const

const headingLevel = (editor: Editor) => HEADING_LEVELS.find(level => editor.isActive('heading', { level }))

export function cycleHeading(editor: Editor): void {
  const level = HEADING_LEVELS.at(headingLevel(editor) ?? 0)
  const chain = editor.chain().focus()
  if (level) chain.setHeading({ level }).run()
  else chain.setParagraph().run()
}

interface Format {
  label: string
  tooltip?: string
  icon: SemanticIconName
  run(editor: Editor): void
}

const focused = (editor: Editor) => editor.chain().focus()

/** By the name of the mark or block. */
const FORMATS = {
  bold: { label: 'Bold', tooltip: 'Bold (⌘B)', icon: 'format.bold', run: editor => focused(editor).toggleBold().run() },
  italic: {
    label: 'Italic',
    tooltip: 'Italic (⌘I)',
    icon: 'format.italic',
    run: editor => focused(editor).toggleItalic().run(),
  },
  underline: {
    label: 'Underline',
    tooltip: 'Underline (⌘U)',
    icon: 'format.underline',
    run: editor => focused(editor).toggleUnderline().run(),
  },
  heading: { label: 'Heading', icon: 'format.heading', run: cycleHeading },
  bulletList: { label: 'Bulleted list', icon: 'format.list', run: editor => focused(editor).toggleBulletList().run() },
  orderedList: {
    label: 'Numbered list',
    icon: 'format.hash',
    run: editor => focused(editor).toggleOrderedList().run(),
  },
  link: { label: 'Link', tooltip: 'Link (⌘K)', icon: 'action.link', run: promptLink },
} satisfies Record<string, Format>

function FormatButton({
  editor,
  name,
  label,
}: {
  editor: Editor
  name: keyof typeof FORMATS
  label?: string | undefined
}) {
  const format: Format = FORMATS[name]
  const Glyph = SEMANTIC_ICONS[format.icon]
  const isActive = useEditorState({ editor, selector: () => editor.isActive(name) })
  return (
    <IconButton
      aria-label={label ?? format.label}
      aria-pressed={isActive}
      title={format.tooltip ?? format.label}
      // The selection stays in the editor.
      onMouseDown={event => event.preventDefault()}
      onClick={() => format.run(editor)}
      className="aria-pressed:bg-tab-pill aria-pressed:text-ink-1"
    >
      <Glyph />
    </IconButton>
  )
}

const Divider = () => <span aria-hidden="true" className="mx-1 h-4 w-px bg-hairline-strong" />

export function ComposeToolbar({ editor }: { editor: Editor }) {
  const level = useEditorState({ editor, selector: () => headingLevel(editor) })
  return (
    <div role="toolbar" aria-label="Formatting" className="flex shrink-0 items-center px-2 pt-1.5">
      <FormatButton editor={editor} name="bold" />
      <FormatButton editor={editor} name="italic" />
      <FormatButton editor={editor} name="underline" />
      <Divider />
      <FormatButton editor={editor} name="heading" label={level && `Heading ${level} (cycle)`} />
      <FormatButton editor={editor} name="bulletList" />
      <FormatButton editor={editor} name="orderedList" />
      <Divider />
      <FormatButton editor={editor} name="link" label="Insert link" />
    </div>
  )
}

const hasSelection = ({ editor }: { editor: Editor }) =>
  editor.isEditable && editor.isFocused && !editor.state.selection.empty

export const FormatBubble = ({ editor }: { editor: Editor }) => (
  <BubbleMenu
    editor={editor}
    options={BUBBLE_PLACEMENT}
    shouldShow={hasSelection}
    className="fixed! z-(--layer-raised) flex items-center rounded-lg bg-surface-3 p-1 shadow-popover"
  >
    <FormatButton editor={editor} name="bold" />
    <FormatButton editor={editor} name="italic" />
    <FormatButton editor={editor} name="underline" />
    <Divider />
    <FormatButton editor={editor} name="link" />
    <FormatButton editor={editor} name="bulletList" />
  </BubbleMenu>
)
