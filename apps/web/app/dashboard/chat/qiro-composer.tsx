import { settle } from '@zenqo/ui/buttons/settle.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { PlainTextarea } from '@zenqo/ui/forms/plain-textarea.tsx'
import { useEffect, useRef, type KeyboardEvent, type ReactNode, type Ref, type RefObject } from 'react'
import type { MemberFiles } from '../chat-session/member-files.ts'
import { SendButton, StopButton } from '../compose/send-button.tsx'
import { ComposerChip } from './attachments/file-chips.tsx'
import { useWindowFileDrop } from './attachments/use-window-file-drop.ts'
import { AttachButton } from './composer/attach-button.tsx'
import { ComposerButton } from './composer/composer-button.tsx'
import { ComposerStatus } from './composer/composer-status.tsx'
import { type ComposerVoice, useComposerRecording } from './composer/use-composer-recording.ts'
import { focusUnlessTyping } from './use-reply-focus.ts'
import { type RecordingEnding, VoiceRecorderRow } from './voice/voice-recorder-row.tsx'

const ASK_PLACEHOLDER = 'Ask anything, anyone'
const REPLY_PLACEHOLDER = 'Reply to Qiro…'
const WAITING_FOR_FILES = 'Waiting for your files'
const WAITING_FOR_WORDS = 'Waiting for your words'

const DICTATE = { label: 'Dictate', icon: SEMANTIC_ICONS['action.dictate'] }
const RECORD = { label: 'Record a voice message', icon: SEMANTIC_ICONS['action.recordVoice'] }
const SEND = { label: 'Send', title: 'Send (Enter)' }

export const composerPlaceholder = (hasThread: boolean) => (hasThread ? REPLY_PLACEHOLDER : ASK_PLACEHOLDER)

interface QiroComposerProps {
  draft: string
  onDraftChange: (text: string) => void
  /** Gets the trimmed draft. Returning false keeps it in the field. */
  onSubmit: (text: string) => boolean
  files: MemberFiles
  inputRef: RefObject<HTMLTextAreaElement | null>
  placeholder?: string
  isStreaming?: boolean
  onStop: () => void
  disabled?: boolean
  /** The draft can be edited, but not sent. */
  holdSend?: boolean
  statusText?: string | undefined
  autoFocus?: boolean
  raised?: boolean
  menuPlacement?: 'above' | 'below'
  /** Without it there are no voice buttons. */
  voice?: ComposerVoice | undefined
  /** Shown above the attached files. */
  context?: ReactNode
  /** For the framed box. */
  className?: string | undefined
  ref?: Ref<HTMLDivElement>
}

/** The box in which the user talks to the assistant. `useQiroComposer` binds it to the chat. */
export function QiroComposer(props: QiroComposerProps) {
  const { draft, onDraftChange, onSubmit, files, inputRef, onStop, voice, context, className, ref } = props
  const { placeholder = ASK_PLACEHOLDER, menuPlacement = 'above', statusText } = props
  const { isStreaming = false, disabled = false, holdSend = false, autoFocus = false, raised = false } = props
  const form = useRef<HTMLDivElement>(null)
  const drop = useWindowFileDrop(files.add, inputRef)
  const recording = useComposerRecording({ voice, field: inputRef })
  const text = draft.trim()
  const waiting = (files.uploading && WAITING_FOR_FILES) || (voice?.isTranscribing && WAITING_FOR_WORDS)
  const canSend = text !== '' && !waiting && !disabled && !holdSend && !isStreaming

  useEffect(() => {
    if (autoFocus && !disabled) focusUnlessTyping(inputRef.current)
  }, [autoFocus, disabled, inputRef])

  const focusField = () => inputRef.current?.focus({ preventScroll: true })
  const record = (ending: RecordingEnding) => recording.start(ending, form.current?.offsetHeight ?? 0)
  function send() {
    if (canSend && onSubmit(text)) onDraftChange('')
    focusField()
  }
  function handleKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    const isSend = event.key === 'Enter' && !event.shiftKey
    const isStop = event.key === 'Escape' && isStreaming
    if (!isSend && !isStop) return
    event.preventDefault()
    if (isSend) send()
    else onStop()
  }

  function mainButton() {
    if (isStreaming) return <StopButton onClick={onStop} />
    if (voice && !text && !context && files.files.length === 0) {
      // It takes the place of "Stop". `settle` ignores a click that was meant for that.
      return (
        <ComposerButton {...RECORD} ref={settle} look="tinted" disabled={disabled} onClick={() => record('send')} />
      )
    }
    return <SendButton {...SEND} title={waiting || SEND.title} on={canSend} onClick={send} />
  }

  return (
    <div>
      <ComposerStatus
        isDenied={recording.isDenied}
        hasFailed={recording.hasFailed}
        onRetry={recording.retry}
        onDelete={voice?.onDeleteDictation}
        text={statusText}
        onOpenSettings={voice?.onOpenSettings}
      />
      <div
        ref={ref}
        role="presentation"
        data-composer=""
        onFocus={drop.claim}
        onPointerDown={drop.claim}
        className={cn(
          'grid grid-cols-1 rounded-[20px] border border-hairline-strong bg-surface-1 p-2 transition-[border-color,box-shadow,min-height] duration-(--dur-base) focus-within:border-focus-border in-data-[theme=light]:bg-surface-0',
          raised ? 'shadow-raised' : 'shadow-xs',
          drop.dragging && 'outline-2 outline-brand',
          className,
        )}
      >
        {recording.row ? (
          <VoiceRecorderRow {...recording.row} />
        ) : (
          <div ref={form} className="flex flex-col">
            {context}
            {files.files.length > 0 && (
              <ul className="flex flex-wrap gap-1.5 pb-1">
                {files.files.map(file => (
                  <ComposerChip key={file.key} file={file} onRemove={() => files.remove(file.key)} />
                ))}
              </ul>
            )}
            <PlainTextarea
              ref={inputRef}
              aria-label={placeholder}
              placeholder={placeholder}
              value={draft}
              disabled={disabled}
              onKeyDown={handleKeyDown}
              onChange={event => {
                recording.clearFailure()
                onDraftChange(event.target.value)
              }}
              className="type-body field-sizing-content max-h-44 min-h-11 w-full grow resize-none px-2.5 pt-2 leading-[22px] text-ink-1 outline-hidden placeholder:text-ink-4"
            />
            <div className="flex items-center gap-1">
              <AttachButton
                menuPlacement={menuPlacement}
                onFiles={chosen => {
                  files.add(chosen)
                  focusField()
                }}
              />
              <span className="flex-1" />
              {voice && (
                <ComposerButton {...DICTATE} disabled={disabled || isStreaming} onClick={() => record('done')} />
              )}
              {mainButton()}
            </div>
          </div>
        )}
      </div>
    </div>
  )
}
