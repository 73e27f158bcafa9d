/*
 * Renames a group in a small dialog. Saving trims the text, looks for a clash with other groups,
 * writes the name and closes only on success. A failure shows in the form and leaves the typed
 * text as it was, so the user can try again.
 */
import { useDispatchUpdateGroup } from '@zenqo/hooks/local-actions/groups.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { type SyntheticEvent, useState } from 'react'
import { useBusy } from '../../pieces/use-busy.ts'
import { useFreeGroupName } from '../data/use-free-group-name.ts'
import { ErrorLine } from '../list/error-line.tsx'

const NAME_MAX_CHARS = 255
const RENAME_FAILED = 'Could not rename this group. Try again.'

export interface RenameGroupDialogProps {
  id: string
  name: string
  open: boolean
  onOpenChange: (open: boolean) => void
}

export const RenameGroupDialog = ({ id, name, open, onOpenChange }: RenameGroupDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent hideCloseButton className="max-w-sm">
      <DialogTitle>Rename group</DialogTitle>
      <RenameForm id={id} name={name} onClose={() => onOpenChange(false)} />
    </DialogContent>
  </Dialog>
)

function RenameForm({ id, name, onClose }: { id: string; name: string; onClose: () => void }) {
  const updateGroup = useDispatchUpdateGroup()
  const findFreeName = useFreeGroupName()
  const { busy, run } = useBusy()
  // Keeps the name from when the form was mounted, while the `name` prop can change. Together they
  // tell an untouched field from a typed name.
  const [firstName] = useState(name)
  const [text, setText] = useState(name)
  const [error, setError] = useState<string | null>(null)
  const newName = text.trim()

  function save(event: SyntheticEvent) {
    event.preventDefault()
    if (!newName) return
    // If the form began with "Angels" and the group has since become "Oslo", saving either name
    // closes the dialog without a write.
    void run(async () => {
      // Unless the user typed, a name that was changed elsewhere meanwhile stays.
      if (newName === name || newName === firstName) return onClose()
      // A change of case alone, such as "angels" to "Angels", skips the lookup, which could
      // otherwise take the group's own name for a clash.
      if (newName.toLowerCase() !== name.trim().toLowerCase()) {
        // Null counts as a failed lookup. A result that differs from the request means that the
        // name is taken; the free name isn't offered, so the user picks another.
        const freeName = await findFreeName(newName)
        if (freeName === null) return setError(RENAME_FAILED)
        if (freeName !== newName) return setError('Another group already has this name.')
      }
      const result = await updateGroup({ id, name: newName })
      if (result.ok) onClose()
      else setError(result.message || RENAME_FAILED)
    })
  }

  return (
    <form className="flex flex-col gap-4" onSubmit={save}>
      <Input
        aria-label="Group name"
        maxLength={NAME_MAX_CHARS}
        value={text}
        onChange={event => setText(event.target.value)}
        // Also when the window gets the focus back, amid the new name.
        onFocus={event => text === firstName && event.target.select()}
      />
      <ErrorLine error={error} />
      <DialogFooter>
        <Button type="button" variant="secondary" onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" disabled={!newName || busy}>
          Save
        </Button>
      </DialogFooter>
    </form>
  )
}
