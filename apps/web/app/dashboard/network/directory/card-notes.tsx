import { Popover, PopoverContent } from '@zenqo/ui/layers/popover.tsx'
import { unlessFocusMovedOn } from '@zenqo/ui/layers/return-focus.ts'
import { createContext, type ReactNode, useCallback, useMemo, useRef, useState } from 'react'
import { NoteComposer } from '../../people/note-composer.tsx'

interface CardNotes {
  openId: string | null
  toggle(contactId: string, name: string): void
  /** The button of the card whose note is open. */
  setButton(button: HTMLButtonElement | null): void
  closeWithoutButton(): void
}

export const CardNotesContext = createContext<CardNotes | null>(null)

/**
 * Shows the note that is written on a card. It lies outside the cards: one that moves to another row of the grid is
 * mounted again, and would take the field away from the user who is typing in it.
 */
export function CardNotes({ children }: { children: ReactNode }) {
  // The person stays after closing, for the exit animation.
  const [note, setNote] = useState({ contactId: '', name: '', isOpen: false })
  const [anchor, setAnchor] = useState<ReturnType<typeof anchorAt> | null>(null)
  const button = useRef<HTMLButtonElement>(null)
  const close = useCallback(() => setNote(last => ({ ...last, isOpen: false })), [])
  const openId = note.isOpen ? note.contactId : null
  const notes = useMemo(
    () => ({
      openId,
      toggle: (contactId: string, name: string) => setNote({ contactId, name, isOpen: contactId !== openId }),
      setButton(element: HTMLButtonElement | null) {
        if (!element) return
        button.current = element
        setAnchor(anchorAt(element))
      },
      closeWithoutButton() {
        if (!button.current?.isConnected) close()
      },
    }),
    [openId, close],
  )
  const returnFocus = () =>
    unlessFocusMovedOn(button.current?.isConnected ? button.current : document.querySelector('main'))
  return (
    <CardNotesContext value={notes}>
      {children}
      {/* A click outside must not take the draft away, and Escape belongs to the composer, which asks before discarding. */}
      <Popover open={note.isOpen}>
        <PopoverContent
          anchor={anchor}
          align="end"
          finalFocus={returnFocus}
          aria-label={`Note about ${note.name}`}
          className="w-96 border-0 p-0"
        >
          <NoteComposer
            key={note.contactId}
            place="card"
            subject={{ kind: 'contact', id: note.contactId }}
            placeholder={`Note about ${note.name}… (⌘+Enter to save · @ to mention)`}
            onFinished={close}
          />
        </PopoverContent>
      </Popover>
    </CardNotesContext>
  )
}

/** Stays in its place while the button is not in the page. */
function anchorAt(button: HTMLButtonElement) {
  let place = button.getBoundingClientRect()
  return {
    contextElement: button,
    getBoundingClientRect() {
      if (button.isConnected) place = button.getBoundingClientRect()
      return place
    },
  }
}
