import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { AddToGroupMenu } from '../../groups/add-to-group-menu.tsx'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { EditContactPopover } from '../edit-contact-popover.tsx'
import { ActionButton, ActionStrip } from '../rail-pieces/action-strip.tsx'

export interface ProfileActionsProps {
  contactId: string
  onCompose: (kind: 'note' | 'reminder') => void
  onSaved: () => void
}

export function ProfileActions({ contactId, onCompose, onSaved }: ProfileActionsProps) {
  const { showCompose } = useContextPanelDispatch()
  return (
    <div role="group" aria-label="Contact actions" className="mt-2 max-w-[400px]">
      <ActionStrip>
        <ActionButton icon={SEMANTIC_ICONS['action.note']} label="Note" onClick={() => onCompose('note')} />
        <ActionButton icon={SEMANTIC_ICONS['action.task']} label="Reminder" onClick={() => onCompose('reminder')} />
        <ActionButton
          icon={SEMANTIC_ICONS['action.touch']}
          label="Touch"
          variant="primary"
          onClick={() => showCompose(contactId, undefined, 'contact-rail-touch')}
        />
        <AddToGroupMenu
          contactId={contactId}
          renderTrigger={() => <ActionButton icon={SEMANTIC_ICONS['action.group']} label="Group" />}
        />
        <EditContactPopover
          contactId={contactId}
          trigger={<ActionButton icon={SEMANTIC_ICONS['action.edit']} label="Edit" />}
          onSaved={onSaved}
        />
      </ActionStrip>
    </div>
  )
}
