import { Popover, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import { type ReactElement, useState } from 'react'
import { Picker } from './add-to-group/picker.tsx'
import { useScopeGuard } from './data/use-scope-guard.ts'

export interface AddToGroupMenuProps {
  contactId: string
  /** Returns a button that passes its props and ref on to the DOM; the menu adds the click handler and ARIA state. */
  renderTrigger: (state: { expanded: boolean }) => ReactElement
}

/** Puts one person into an existing or a new group. */
export function AddToGroupMenu({ contactId, renderTrigger }: AddToGroupMenuProps) {
  const [open, setOpen] = useState(false)
  const { scopeKey, isCurrent } = useScopeGuard()
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>{renderTrigger({ expanded: open })}</PopoverTrigger>
      {scopeKey && (
        <PopoverContent
          align="end"
          aria-label="Add to groups"
          className="w-64 p-0"
          onClick={event => event.stopPropagation()}
        >
          <Picker
            key={`${scopeKey} ${contactId}`}
            contactId={contactId}
            isCurrent={isCurrent}
            onClose={() => setOpen(false)}
          />
        </PopoverContent>
      )}
    </Popover>
  )
}
