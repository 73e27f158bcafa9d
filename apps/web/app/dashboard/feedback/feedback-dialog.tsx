import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import type { FeedbackKind } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import { feedbackDeviceQuery } from '@zenqo/local-db/outbox/feedback/feedback-row.ts'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { type RefObject, type SyntheticEvent, useEffect, useState, useSyncExternalStore } from 'react'
import { pastedFiles } from '../shell-signals/pasted-files.ts'
import { createFeedbackForm } from './form/feedback-form.ts'
import { FeedbackSheet } from './form/feedback-sheet.tsx'

const CONFIRMATION = {
  title: 'Discard feedback?',
  description: 'Your message has not been sent.',
  cancelLabel: 'Keep writing',
  confirmLabel: 'Discard',
}

export interface FeedbackDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Gets the focus when the dialog closes. */
  finalFocus: RefObject<HTMLElement | null>
  initialKind?: FeedbackKind
}

/** Shows the device's feedback row: a draft, a request that waits or is parked, or the receipt. */
export default function FeedbackDialog(props: FeedbackDialogProps) {
  const scope = useDashboardScope()
  const { lease } = useLease()
  return scope && lease && <OpenedFeedbackDialog {...props} db={lease.db} scope={scope} />
}

function OpenedFeedbackDialog({
  open,
  onOpenChange,
  finalFocus,
  initialKind = 'broken',
  db,
  scope,
}: FeedbackDialogProps & { db: LocalDb; scope: AccountScope }) {
  const [form] = useState(() => createFeedbackForm({ db, scope, initialKind }))
  const view = useSyncExternalStore(form.subscribe, form.getView)
  const [isDragging, setDragging] = useState(false)
  const {
    data: [row = null],
    isLoading,
  } = useRows(feedbackDeviceQuery)
  useEffect(() => {
    if (!isLoading) form.followRow(row)
  }, [form, row, isLoading])
  const isReady = open && !isLoading
  useEffect(() => {
    if (isReady) void form.open()
  }, [form, isReady])

  const close = () => form.requestClose() && onOpenChange(false)
  function takeFile(event: SyntheticEvent, [file]: Iterable<File>) {
    setDragging(false)
    if (!file) return
    event.preventDefault()
    void form.pickScreenshot(file)
  }

  return (
    <Dialog open={open} onOpenChange={isOpen => isOpen || close()}>
      <DialogContent
        hideCloseButton
        finalFocus={finalFocus}
        className="max-w-[580px]"
        onKeyDown={event => {
          if (event.key === 'Enter' && (event.metaKey || event.ctrlKey) && !view.isConfirming) void form.send()
        }}
        onDragOver={event => {
          if (!event.dataTransfer.types.includes('Files')) return
          event.preventDefault()
          setDragging(true)
        }}
        onDragLeave={() => setDragging(false)}
        onDrop={event => takeFile(event, event.dataTransfer.files)}
        onPaste={event => takeFile(event, pastedFiles(event.clipboardData))}
      >
        <FeedbackSheet form={form} view={view} isDragging={isDragging} onClose={close} />
        <ConfirmDialog
          {...CONFIRMATION}
          danger
          open={view.isConfirming}
          onCancel={() => form.setConfirming(false)}
          onConfirm={() => {
            form.discard()
            onOpenChange(false)
          }}
        />
      </DialogContent>
    </Dialog>
  )
}
