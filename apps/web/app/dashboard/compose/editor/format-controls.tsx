import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { type Editor, useEditorState } from '@tiptap/react'
import { BubbleMenu } from '@tiptap/react/menus'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import type { KeyboardEvent } from 'react'
import { promptLink } from './link-prompt.ts'

const HEADING_LEVELS = [1, 2, 3] as const
const BUBBLE_PLACEMENT = { placement: 'top', offset: 8, strategy: 'fixed' } as const

const headingLevel = (editor: Editor) => HEADING_LEVELS.find(level => editor.isActive('heading', { level }))

interface Format {
  label: string
  tooltip?: string
  icon: SemanticIconName
  run(editor: Editor): void
}

const focused = (editor: Editor) => editor.chain().focus()

/** Who marks whole lines often ends at the start of the next one, which stays as it is. */
function leaveNextLine({ tr }: { tr: Transaction }) {
  const { $from, $to } = tr.selection
  if ($to.parentOffset === 0 && $to.pos > $from.end())
    tr.setSelection(TextSelection.between($from, Selection.near(tr.doc.resolve($to.before()), -1).$to))
  return true
}

const lines = (editor: Editor) => focused(editor).command(leaveNextLine)

export function cycleHeading(editor: Editor): void {
  const level = HEADING_LEVELS.at(headingLevel(editor) ?? 0)
  const chain = lines(editor)
  if (level) chain.setHeading({ level }).run()
  else chain.setParagraph().run()
}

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
  bulletList: {
    label: 'Bulleted list',
    icon: 'format.list',
    run: editor => lines(editor).toggleBulletList().run(),
  },
  orderedList: {
    label: 'Numbered list',
    icon: 'format.hash',
    run: editor => lines(editor).toggleOrderedList().run(),
  },
  link: { label: 'Link', tooltip: 'Link (⌘K)', icon: 'action.link', run: promptLink },
} satisfies Record<string, Format>

interface FormatButtonProps {
  editor: Editor
  name: keyof typeof FORMATS
  label?: string | undefined
  tabIndex?: number
}

function FormatButton({ editor, name, label, tabIndex }: FormatButtonProps) {
  const format: Format = FORMATS[name]
  const Glyph = SEMANTIC_ICONS[format.icon]
  const isActive = useEditorState({ editor, selector: () => editor.isActive(name) })
  return (
    <IconButton
      aria-label={label ?? format.label}
      aria-pressed={isActive}
      title={format.tooltip ?? format.label}
      tabIndex={tabIndex}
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

const ARROW_STEPS: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

function moveByArrow({ key, currentTarget, target }: KeyboardEvent<HTMLElement>) {
  const buttons = [...currentTarget.querySelectorAll('button')]
  const step = ARROW_STEPS[key]
  if (step) buttons[buttons.findIndex(button => button === target) + step]?.focus()
}

/** One tab stop, so that Tab soon leads from the subject to the text; the arrow keys reach the other buttons. */
export function ComposeToolbar({ editor }: { editor: Editor }) {
  const level = useEditorState({ editor, selector: () => headingLevel(editor) })
  return (
    <div
      role="toolbar"
      aria-label="Formatting"
      className="flex shrink-0 items-center px-2 pt-1.5"
      onKeyDown={moveByArrow}
    >
      <FormatButton editor={editor} name="bold" />
      <FormatButton editor={editor} name="italic" tabIndex={-1} />
      <FormatButton editor={editor} name="underline" tabIndex={-1} />
      <Divider />
      <FormatButton editor={editor} name="heading" tabIndex={-1} label={level && `Heading ${level} (cycle)`} />
      <FormatButton editor={editor} name="bulletList" tabIndex={-1} />
      <FormatButton editor={editor} name="orderedList" tabIndex={-1} />
      <Divider />
      <FormatButton editor={editor} name="link" tabIndex={-1} label="Insert link" />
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
