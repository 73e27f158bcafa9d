import type { ReactNode } from 'react'
import { Button } from '../buttons/button.tsx'
import { onSingleClick } from '../buttons/single-click.ts'
import { LumaSpin } from '../loading/luma-spin.tsx'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from './dialog.tsx'

interface ConfirmDialogProps {
  open: boolean
  title: ReactNode
  description?: ReactNode
  confirmLabel: string
  /** Default: "Cancel". */
  cancelLabel?: string | undefined
  /** Whether confirming destroys something. */
  danger?: boolean | undefined
  /** While the confirmed action runs, the dialog can't be answered or dismissed. */
  pending?: boolean | undefined
  onConfirm: () => void
  /** Also called for Escape and a click outside. */
  onCancel: () => void
  /** Shown above the buttons, such as a field or an error line. */
  children?: ReactNode
}

/** Use this instead of `window.confirm` and `prompt`, which block the thread that renews the data lease. */
export const ConfirmDialog = ({
  open,
  title,
  description,
  confirmLabel,
  cancelLabel = 'Cancel',
  danger = false,
  pending = false,
  onConfirm,
  onCancel,
  children,
}: ConfirmDialogProps) => (
  <Dialog open={open} onOpenChange={next => next || pending || onCancel()}>
    <DialogContent role="alertdialog" hideCloseButton className="max-w-sm">
      <div className="flex flex-col gap-1.5">
        <DialogTitle>{title}</DialogTitle>
        {description && <DialogDescription>{description}</DialogDescription>}
      </div>
      {children}
      <DialogFooter>
        <Button variant="secondary" disabled={pending} onClick={onCancel}>
          {cancelLabel}
        </Button>
        <Button variant={danger ? 'danger' : 'primary'} disabled={pending} onClick={onSingleClick(onConfirm)}>
          {pending && <LumaSpin size={14} />}
          {confirmLabel}
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
