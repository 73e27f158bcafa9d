import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { EditorFields } from './editor-fields.tsx'
import type { CompanyChoice, ContactEditorValues, EditorMode, SaveResult } from './editor-values.ts'

export const SAVE_FAILED = 'Could not save this contact. Your changes are still here. Try again.'
const CheckGlyph = SEMANTIC_ICONS['status.selection']
const CloseGlyph = SEMANTIC_ICONS['action.close']
const MODE_COPY = {
  add: { submit: 'Add contact', hint: 'A name is all that is required. Everything else can arrive later.' },
  edit: { submit: 'Save changes', hint: 'Changes are saved to this record only.' },
}

export interface EditorContent {
  mode: EditorMode
  initial: ContactEditorValues
  companies: readonly CompanyChoice[]
  photoUrl?: string | null | undefined
  onSave: (values: ContactEditorValues) => Promise<SaveResult>
}

export interface ContactEditorFormProps extends EditorContent {
  /** Whether something else stands in the place of the buttons. */
  hidesFooter: boolean
  pending: boolean
  onPendingChange: (pending: boolean) => void
  values: ContactEditorValues
  onChange: (changes: Partial<ContactEditorValues>) => void
  onCancel: () => void
  onSaved: () => void
}

export function ContactEditorForm(props: ContactEditorFormProps) {
  const { mode, values, pending, onPendingChange } = props
  const [error, setError] = useState<string | null>(null)
  // Disabling the fields during a save drops the focus; after a failure the user goes on where they were.
  const focusedAtSubmit = useRef<Element | null>(null)
  useEffect(() => {
    if (pending) return
    if (focusedAtSubmit.current instanceof HTMLElement) focusedAtSubmit.current.focus()
    focusedAtSubmit.current = null
  }, [pending])
  const hasName = values.fullName.trim() !== ''
  const hint = hasName ? MODE_COPY[mode].hint : 'Add a name and the tick will light.'

  async function submit() {
    if (pending || !hasName) return
    const linkedinUrl = values.linkedinUrl.trim()
    if (linkedinUrl && !linkedinUrl.startsWith('https://')) return setError('Use a complete https LinkedIn address.')
    focusedAtSubmit.current = document.activeElement
    onPendingChange(true)
    setError(null)
    const result = await props.onSave(values).catch(() => ({ error: SAVE_FAILED }))
    onPendingChange(false)
    if ('error' in result) return setError(result.error)
    focusedAtSubmit.current = null
    props.onSaved()
  }
  function submitOnCommandEnter(event: KeyboardEvent<HTMLFormElement>) {
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
    event.preventDefault()
    event.currentTarget.requestSubmit()
  }
  return (
    <form
      onKeyDown={submitOnCommandEnter}
      onSubmit={event => {
        event.preventDefault()
        void submit()
      }}
    >
      <fieldset disabled={pending} className="flex min-w-0 flex-col gap-5">
        <Preview values={values} photoUrl={props.photoUrl} />
        <EditorFields
          mode={mode}
          initial={props.initial}
          values={values}
          companies={props.companies}
          onChange={props.onChange}
        />
        {/* The edit form is taller than most windows, so its buttons and its error stay in view. */}
        <footer
          hidden={props.hidesFooter}
          // Keeps the focus: without it, the company field closes its list, and the button moves away from the click.
          onMouseDown={event => event.preventDefault()}
          className="sticky -bottom-(--sheet-inset) -mb-(--sheet-inset) flex flex-wrap items-center gap-2 border-t border-hairline bg-surface-1 py-4"
        >
          {error && (
            <p role="alert" className="type-secondary w-full text-danger">
              {error}
            </p>
          )}
          <p className="type-caption flex-1 text-ink-3">{pending ? 'Saving…' : hint}</p>
          <IconButton aria-label="Discard" onClick={props.onCancel}>
            <CloseGlyph />
          </IconButton>
          <Button type="submit" size="icon" aria-label={MODE_COPY[mode].submit} disabled={!hasName}>
            <CheckGlyph />
          </Button>
        </footer>
      </fieldset>
    </form>
  )
}

function Preview({ values, photoUrl }: { values: ContactEditorValues; photoUrl: EditorContent['photoUrl'] }) {
  const name = values.fullName.trim()
  const position = [values.currentTitle.trim(), values.currentCompanyName.trim()].filter(Boolean).join(' · ')
  return (
    <header className="flex items-center gap-4">
      <PersonAvatar size="xl" name={name} src={photoUrl} />
      <div className="min-w-0">
        <p className={cn('type-title-3 truncate', !name && 'text-ink-4')}>{name || 'New contact'}</p>
        <p className={cn('type-secondary truncate', position ? 'text-ink-2' : 'text-ink-4')}>
          {position || 'Their role and company will show here'}
        </p>
        {values.currentCompanyGid && (
          <p className="type-caption flex items-center gap-1 text-ink-3">
            <CheckGlyph size={12} className="text-success" />
            linked to a company you have
          </p>
        )}
      </div>
    </header>
  )
}
