/*
 * Draws the two kinds of chip that stand for something attached to the next question: a list item
 * for an uploaded file, with its thumbnail and upload state, and a single line for the open
 * document. Both share one frame and one remove button, and leave the removal itself to the
 * caller.
 */
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { fileKind } from '../../pieces/file-kind.ts'
import type { MemberFile } from '../../chat-session/member-files.ts'
import type { AskFile } from '../ask-file.ts'
import { FileGlyph } from '../file-tile.tsx'

const CloseGlyph = SEMANTIC_ICONS['action.close']
const CHIP = 'flex min-w-0 items-center gap-2 rounded-lg border border-hairline-strong p-1'

/**
 * Shared by two states: the chip doesn't tell an unreadable file from a failed upload. The
 * difference is in the file's message, which the chip has as its title.
 */
const UNUSABLE = { word: 'Couldn’t read', ink: 'text-danger' }
/**
 * Indexed by `MemberFile.state`, so a state that is added there needs an entry here.
 */
const STATES = {
  uploading: { word: 'Reading', ink: 'animate-breathe font-medium text-ink-1' },
  ready: { word: 'Ready', ink: 'text-ink-3' },
  unreadable: UNUSABLE,
  failed: UNUSABLE,
}

export function ComposerChip({ file, onRemove }: { file: MemberFile; onRemove: () => void }) {
  const { word, ink } = STATES[file.state]
  return (
    <li title={file.message ?? file.name} className={cn(CHIP, 'max-w-56')}>
      <span className="grid size-9 shrink-0 place-items-center overflow-hidden rounded-md bg-surface-2 text-[10px] font-semibold text-ink-3">
        {file.preview ? <img src={file.preview} alt="" className="size-9 object-cover" /> : fileKind(file.name)}
      </span>
      <span className="flex min-w-0 flex-col">
        <span className="type-row truncate text-ink-1">{file.name}</span>
        <span className={cn('type-meta', ink)}>{word}</span>
      </span>
      <RemoveButton name={file.name} onRemove={onRemove} />
    </li>
  )
}

export const AskFileChip = ({ file, onRemove }: { file: AskFile; onRemove: () => void }) => (
  <div title={file.name} className={cn(CHIP, 'mb-1 max-w-full self-start py-0.5 pr-0.5 pl-2.5 text-ink-3')}>
    <FileGlyph kind={file.glyph} size={15} />
    <span className="type-row truncate text-ink-2">{file.name}</span>
    <RemoveButton name={file.name} onRemove={onRemove} />
  </div>
)

/**
 * The button shows just an icon, so its label includes the file's name. That tells several remove
 * buttons apart for a screen reader.
 */
const RemoveButton = ({ name, onRemove }: { name: string; onRemove: () => void }) => (
  <IconButton size="sm" aria-label={`Remove ${name}`} onClick={onRemove}>
    <CloseGlyph />
  </IconButton>
)
