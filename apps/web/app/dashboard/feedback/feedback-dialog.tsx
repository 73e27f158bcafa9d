import type { FeedbackSender } from '@zenqo/local-db/outbox/sending/outbox-sender.ts'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import type { RefObject } from 'react'

// Where the user's word to the makers goes. Without it the dialog can only say so.

const COPY = { title: 'Send feedback', body: 'This version can’t send feedback yet.' }

/** What is queued all the same stays, for a version that can send it. */
export const sendQueuedFeedback: FeedbackSender = async () => ({ kind: 'transient', message: COPY.body, park: true })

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
