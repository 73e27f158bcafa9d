import { MAX_CONVERSATION_TITLE_LENGTH } from '@zenqo/contracts/chat/conversations.ts'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { UNTITLED_CONVERSATION } from '../conversation-queries.ts'
import type { HistoryRow } from './use-conversations.ts'

const RenameGlyph = SEMANTIC_ICONS['action.edit']
const DeleteGlyph = SEMANTIC_ICONS['action.delete']
const COPY = { rename: 'Rename', delete: 'Delete' }

export const ConversationTitle = ({ title }: { title: string | null }) => (
  <span className={cn('type-body min-w-0 flex-1 truncate', title ? 'text-ink-1' : 'text-ink-3 italic')}>
    {title || UNTITLED_CONVERSATION}
  </span>
)

export const ConversationDate = ({ at, className }: { at: string; className?: string }) => (
  <Time iso={at} mode="dateLong" tooltip="off" className={cn('type-caption shrink-0 text-ink-4', className)} />
)

interface ConversationRowProps extends HistoryRow {
  isActive: boolean
  onSelect: (id: string) => void
  onDelete: (id: string) => void
  onRename: (id: string, title: string) => void
  onHoverPreview: (id: string) => void
  onCancelPreview: () => void
}

export function ConversationRow(props: ConversationRowProps) {
  const { id, title, updatedAt, isActive, onSelect, onDelete, onRename, onHoverPreview, onCancelPreview } = props
  const [isRenaming, setRenaming] = useState(false)
  const button = useRef<HTMLButtonElement>(null)

  function endRename(text: string, byKey: boolean) {
    const next = text.trim().slice(0, MAX_CONVERSATION_TITLE_LENGTH)
    if (next && next !== title) onRename(id, next)
    if (!byKey) return setRenaming(false)
    flushSync(() => setRenaming(false))
    button.current?.focus()
  }

  return (
    <li
      data-conversation-id={id}
      className={cn('group relative flex h-12 items-center rounded-lg lit:bg-surface-1', isActive && 'bg-surface-1')}
      onPointerEnter={() => onHoverPreview(id)}
      onPointerLeave={onCancelPreview}
    >
      {isRenaming ? (
        <RenameField title={title ?? ''} onEnd={endRename} />
      ) : (
        <>
          <button
            ref={button}
            type="button"
            aria-current={isActive}
            onClick={() => onSelect(id)}
            className={cn('flex size-full items-center gap-4 rounded-lg px-3 text-left', focusRing)}
          >
            <ConversationTitle title={title} />
            <ConversationDate at={updatedAt} className="group-lit:opacity-0" />
          </button>
          <span className="absolute right-2 flex opacity-0 group-lit:opacity-100">
            <IconButton tooltip={COPY.rename} onClick={() => setRenaming(true)}>
              <RenameGlyph />
            </IconButton>
            <IconButton tooltip={COPY.delete} intent="danger" onClick={onSingleClick(() => onDelete(id))}>
              <DeleteGlyph />
            </IconButton>
          </span>
        </>
      )}
    </li>
  )
}

/** Enter and leaving the field save; Escape ends with the old title. */
function RenameField({ title, onEnd }: { title: string; onEnd: (text: string, byKey: boolean) => void }) {
  const field = useRef<HTMLInputElement>(null)
  const hasEnded = useRef(false)
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])

  function handleKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return
    event.preventDefault()
    // Removing the field blurs it, which must not save.
    hasEnded.current = true
    onEnd(event.key === 'Enter' ? event.currentTarget.value : title, true)
  }
  return (
    <Input
      ref={field}
      aria-label={COPY.rename}
      defaultValue={title}
      maxLength={MAX_CONVERSATION_TITLE_LENGTH}
      className="mx-1 px-[7px]"
      onKeyDown={handleKeyDown}
      onBlur={event => !hasEnded.current && onEnd(event.target.value, false)}
    />
  )
}
