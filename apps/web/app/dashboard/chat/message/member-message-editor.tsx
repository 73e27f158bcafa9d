import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PlainTextarea } from '@zenqo/ui/forms/plain-textarea.tsx'
import { useEffect, useRef, type KeyboardEvent, type SyntheticEvent } from 'react'
import { focusUnlessTyping } from '../use-reply-focus.ts'

interface MemberMessageEditorProps {
  /** As it was sent. */
  text: string
  value: string
  onChange: (value: string) => void
  onSave: (newText: string) => void
  onCancel: () => void
}

export function MemberMessageEditor({ text, value, onChange, onSave, onCancel }: MemberMessageEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const newText = value.trim()
  const canSave = newText !== '' && newText !== text.trim()

  useEffect(() => {
    const end = field.current?.value.length ?? 0
    focusUnlessTyping(field.current)
    field.current?.setSelectionRange(end, end)
  }, [])

  const save = (event: SyntheticEvent) => {
    event.preventDefault()
    if (canSave) onSave(newText)
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter' && !event.shiftKey) save(event)
    if (event.key === 'Escape') {
      // Otherwise the same key closes the panel.
      event.preventDefault()
      onCancel()
    }
  }
  return (
    <form onSubmit={save} className="rounded-xl border border-focus-border bg-ink-1/4 px-3.5 py-2.5">
      <PlainTextarea
        ref={field}
        aria-label="Message to Qiro"
        value={value}
        onChange={event => onChange(event.target.value)}
        onKeyDown={handleKeyDown}
        className="block field-sizing-content max-h-80 w-full resize-none outline-hidden"
      />
      <div className="mt-2 -mr-1 flex justify-end gap-1.5">
        <Button size="sm" variant="tertiary" onClick={onCancel}>
          Cancel
        </Button>
        <Button size="sm" type="submit" disabled={!canSave}>
          Save
        </Button>
      </div>
    </form>
  )
}
