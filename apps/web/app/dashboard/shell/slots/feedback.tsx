import type { FeedbackSender } from '@zenqo/local-db/outbox/sending/outbox-sender.ts'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import type { RefObject } from 'react'

// Where the user's word to the makers goes. Without it the dialog can only say so.

/** Nothing is queued yet. */
export const sendQueuedFeedback: FeedbackSender = async () => ({ kind: 'success' })

const COPY = { title: 'Send feedback', body: 'This version can’t send feedback yet.' }

export interface FeedbackDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Gets the focus when the dialog closes. */
  finalFocus: RefObject<HTMLElement | null>
}

export const FeedbackDialog = ({ open, onOpenChange, finalFocus }: FeedbackDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent finalFocus={finalFocus}>
      <DialogHeader>
        <DialogTitle>{COPY.title}</DialogTitle>
        <DialogDescription>{COPY.body}</DialogDescription>
      </DialogHeader>
    </DialogContent>
  </Dialog>
)
