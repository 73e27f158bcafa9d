import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { useState, type MouseEvent } from 'react'
import { SETTINGS_HREF, settingsHref } from '../../navigation/addresses.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import type { SaveController } from './save-controller.tsx'

const COPY = {
  title: 'Discard unsaved changes?',
  replace: "Your edits to this section won't be saved.",
  push: 'Your edits to this section will not be saved.',
  keep: 'Keep editing',
  discard: 'Discard',
}

/** Asks before a move to another settings path drops unsaved edits. */
export function useLeaveGuard(controller: SaveController | null) {
  const router = useLocalRouter()
  // The move stays set after the dialog closes, so that its text doesn't change while it fades.
  const [move, setMove] = useState({ how: 'push' as 'push' | 'replace', href: '', isPending: false })
  const close = () => setMove({ ...move, isPending: false })

  /** Returns true when the move now waits for the user's answer. */
  function intercept(href: string, how: typeof move.how = 'push'): boolean {
    if (!controller?.isDirty) return false
    setMove({ how, href, isPending: true })
    return true
  }

  function selectSection(id: string) {
    if (!intercept(settingsHref(id), 'replace')) router.replace(settingsHref(id), { scroll: false })
  }

  function interceptLink(event: MouseEvent) {
    const href = event.target instanceof Element ? event.target.closest('a')?.getAttribute('href') : null
    if (!href?.startsWith(`${SETTINGS_HREF}/`) || !intercept(href)) return
    event.preventDefault()
    event.stopPropagation()
  }

  const dialog = (
    <ConfirmDialog
      danger
      open={move.isPending}
      title={COPY.title}
      description={COPY[move.how]}
      cancelLabel={COPY.keep}
      confirmLabel={COPY.discard}
      onCancel={close}
      onConfirm={() => {
        controller?.discard()
        router[move.how](move.href, { scroll: false })
        close()
      }}
    />
  )
  return { intercept, interceptLink, selectSection, dialog }
}
