/*
 * Opens a confirmation from a button, with the open state kept here and passed down to
 * ConfirmDialog. Confirming and cancelling share one handler that only closes it, so nothing is
 * deleted.
 */
import { useState } from 'react'
import { Button } from '../../../src/buttons/button.tsx'
import { ConfirmDialog } from '../../../src/layers/confirm-dialog.tsx'

export function Destructive() {
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <>
      <Button variant="secondary" onClick={() => setOpen(true)}>
        Delete note
      </Button>
      <ConfirmDialog
        open={open}
        danger
        title="Delete this note?"
        description="This can’t be undone."
        confirmLabel="Delete"
        onConfirm={close}
        onCancel={close}
      />
    </>
  )
}
