import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { ReactNode } from 'react'
import type { ChatMessageView, Presentation } from '../transcript/message-view.ts'
import type { ChatMessageCallbacks } from './callbacks.ts'
import { MemberMessageEditor } from './member-message-editor.tsx'
import { CopyButton, REVEAL_ON_HOVER } from './message-buttons.tsx'

const EditIcon = SEMANTIC_ICONS['action.edit']
const STYLES = {
  page: { editor: 'w-[70%]', bubble: 'max-w-[70%] px-3.5 py-2 text-[0.967em]' },
  panel: { editor: 'w-full', bubble: 'max-w-[82%] px-3 py-1.5' },
}

interface UserMessageProps {
  message: ChatMessageView
  callbacks: ChatMessageCallbacks
  presentation: Presentation
  /** Replaces the bubble, as a voice note does. */
  body?: ReactNode
}

export function UserMessage({ message: { id, text }, callbacks: { onEdit }, presentation, body }: UserMessageProps) {
  const [newText, setNewText] = useUnsavedInput<string>(`question.${presentation}.${id}`)
  const styles = STYLES[presentation]

  if (newText !== null && onEdit) {
    const save = (saved: string) => {
      setNewText(null)
      onEdit(id, saved)
    }
    return (
      <div data-presentation={presentation} className={`thread-text ml-auto ${styles.editor}`}>
        <MemberMessageEditor
          text={text}
          value={newText}
          onChange={setNewText}
          onSave={save}
          onCancel={() => setNewText(null)}
        />
      </div>
    )
  }
  return (
    <div data-presentation={presentation} className="thread-text group/message flex items-center justify-end gap-1">
      {text && (body || onEdit) && (
        <div className={`flex ${REVEAL_ON_HOVER}`}>
          {body && <CopyButton text={text} />}
          {onEdit && (
            <IconButton size="sm" tooltip="Edit message" onClick={() => setNewText(text)}>
              <EditIcon />
            </IconButton>
          )}
        </div>
      )}
      {body || (
        <div
          role="group"
          aria-label="You"
          data-role="user"
          className={`rounded-[18px] bg-ink-1/8 whitespace-pre-wrap ${styles.bubble}`}
        >
          {text}
        </div>
      )}
    </div>
  )
}
