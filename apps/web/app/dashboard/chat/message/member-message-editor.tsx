import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PlainTextarea } from '@zenqo/ui/forms/plain-textarea.tsx'
import { useEffect, useRef, useState, type KeyboardEvent, type SyntheticEvent } from 'react'

interface MemberMessageEditorProps {
  text: string
  onSave: (newText: string) => void
  onCancel: () => void
}

export function MemberMessageEditor({ text, onSave, onCancel }: MemberMessageEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [value, setValue] = useState(text)
  const newText = value.trim()
  const canSave = newText !== '' && newText !== text.trim()

  useEffect(() => {
    const end = field.current?.value.length ?? 0
    field.current?.focus({ preventScroll: true })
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
        onChange={event => setValue(event.target.value)}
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
