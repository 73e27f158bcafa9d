import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { useState, type FormEvent } from 'react'
import { KEY_PREFIX, statusLine, useGranolaKey } from './granola-key.ts'

const COPY = {
  label: 'Granola API key',
  save: 'Save',
  removeKey: 'Remove key',
  question: 'Remove your Granola key?',
  remove: 'Remove',
  cancel: 'Cancel',
}

/** Stores a personal Granola API key, with which the server takes notes as they come. */
export function GranolaKeyPanel({ onChanged }: { onChanged(): void }) {
  const { state, error, running, save, remove } = useGranolaKey(onChanged)
  const [text, setText] = useState('')
  const [isAsking, setAsking] = useState(false)
  if (!state?.available) return null

  function submit(event: FormEvent) {
    event.preventDefault()
    if (running || !text.trim()) return
    // The key is a secret: it leaves the field before the request goes out.
    setText('')
    void save(text.trim())
  }
  const button = (label: string, onClick: () => void) => (
    <Button variant="secondary" size="sm" disabled={running} onClick={onClick}>
      {label}
    </Button>
  )

  return (
    <div className="type-secondary flex flex-col gap-3">
      <p role="status" className="text-ink-3">
        {statusLine(state)}
      </p>
      <form onSubmit={submit} className="flex items-center gap-2">
        <Input
          // The new field takes the focus, since a saved or removed key takes the pressed button away.
          key={String(state.connected)}
          autoFocus
          type="password"
          aria-label={COPY.label}
          placeholder={`${KEY_PREFIX}...`}
          autoComplete="off"
          spellCheck={false}
          value={text}
          onChange={event => setText(event.target.value)}
          className="min-w-0 flex-1"
        />
        <Button type="submit" size="lg" shape="form" disabled={running || !text.trim()}>
          {COPY.save}
        </Button>
      </form>
      {state.connected && (
        <div className="flex items-center gap-2">
          {isAsking && <span className="flex-1 text-ink-1">{COPY.question}</span>}
          {isAsking && button(COPY.remove, () => void remove().then(isRemoved => setAsking(!isRemoved)))}
          {button(isAsking ? COPY.cancel : COPY.removeKey, () => setAsking(!isAsking))}
        </div>
      )}
      {error && (
        <p role="alert" className="text-danger">
          {error}
        </p>
      )}
    </div>
  )
}
