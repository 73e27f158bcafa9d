import type { KeyboardEvent, ReactNode } from 'react'

interface QuestionPlaceProps {
  focusField: () => void
  children: ReactNode
}

/**
 * Around a conversation. What is typed on a card or beside the text is the next question, and no shortcut: it would lead to
 * another page, or act on the mail beside it.
 */
export function QuestionPlace({ focusField, children }: QuestionPlaceProps) {
  function handleKey({ key, metaKey, ctrlKey, target, currentTarget }: KeyboardEvent) {
    const isLetter = key.length === 1 && key !== ' ' && !metaKey && !ctrlKey
    // React also bubbles the keys of menus and dialogs here, although they lie elsewhere in the document.
    if (isLetter && currentTarget.contains(target as Node)) focusField()
  }
  return (
    <div
      role="presentation"
      tabIndex={-1}
      data-conversation=""
      className="flex min-h-0 flex-1 flex-col outline-hidden"
      onKeyDown={handleKey}
    >
      {children}
    </div>
  )
}
