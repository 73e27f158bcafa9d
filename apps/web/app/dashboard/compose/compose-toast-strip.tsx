import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useEffect } from 'react'
import { useSonner } from 'sonner'
import { useSentComposeDraft } from '../mailbox/use-draft.ts'
import { returnFocusUnderneath } from '../navigation/keep-focus.ts'
import { dismissComposeToast, type UnsentDraft, useComposeToasts } from './compose-toasts.ts'

const CloseGlyph = SEMANTIC_ICONS['action.close']
/** From the page's right edge, in pixels. */
const RIGHT = { edge: 16, besideAppToasts: 384, besideWindow: 592 }

/** When only the answer to a send was lost, a composer that is hidden or gone can't see that the mail went out. */
function SentWatch({ id, unsent }: { id: number; unsent: UnsentDraft }) {
  const sent = useSentComposeDraft(unsent.draftId)
  useEffect(() => {
    if (!sent) return
    dismissComposeToast(id)
    unsent.reportSent(sent)
  }, [id, unsent, sent])
  return null
}

/** The toasts about mail. They make way for a docked compose window, and for the application's own toasts. */
export function ComposeToasts({ besideWindow = false }: { besideWindow?: boolean }) {
  const toasts = useComposeToasts()
  function dismiss(id: number) {
    dismissComposeToast(id)
    returnFocusUnderneath()
  }
  const withoutWindow = useSonner().toasts.length > 0 ? RIGHT.besideAppToasts : RIGHT.edge
  return (
    <div
      data-compose-toasts=""
      aria-live="polite"
      role={toasts.length > 0 ? 'status' : undefined}
      className="pointer-events-none fixed bottom-20 z-50 flex flex-col items-end gap-2 transition-[right]"
      style={{ right: besideWindow ? RIGHT.besideWindow : withoutWindow }}
    >
      {toasts.map(({ id, text, action, onAction, dismissible, unsent }) => (
        <div
          key={id}
          data-compose-toast=""
          className="zenqo-motion-fade pointer-events-auto flex min-h-(--toast-height) animate-overlay-enter items-center gap-1 rounded-(--toast-radius) bg-(--toast-bg) pr-2 pl-4 text-sm font-medium text-(--toast-ink) shadow-popover"
        >
          {unsent && <SentWatch id={id} unsent={unsent} />}
          <span className="mr-2">{text}</span>
          <Button
            variant="tertiary"
            size="sm"
            className="text-ink-1"
            onClick={() => {
              dismiss(id)
              onAction()
            }}
          >
            {action}
          </Button>
          {dismissible && (
            <IconButton size="sm" aria-label="Dismiss" className="rounded-pill" onClick={() => dismiss(id)}>
              <CloseGlyph />
            </IconButton>
          )}
        </div>
      ))}
    </div>
  )
}
