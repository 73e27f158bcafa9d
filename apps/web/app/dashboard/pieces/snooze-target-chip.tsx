import { Pill } from '@zenqo/ui/buttons/pill.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'
import type { SnoozableEntity, SnoozeTarget } from '../shell-signals/snooze-target.ts'

const LABELS: Readonly<Record<SnoozableEntity, string>> = {
  email: 'Email',
  task: 'Reminder',
  feed_event: 'Update',
  calendar_event: 'Event',
  contact_note: 'Note',
}
const UNTITLED = 'Untitled'

export const labelForSnoozeEntity = (entityType: string): string =>
  Object.hasOwn(LABELS, entityType) ? LABELS[entityType as SnoozableEntity] : LABELS.task

export interface SnoozeTargetChipProps extends ComponentProps<'div'> {
  target: SnoozeTarget
}

/** Names what is being snoozed. */
export const SnoozeTargetChip = ({ target, className, ...attributes }: SnoozeTargetChipProps) => (
  <div
    data-snooze-entity-type={target.entityType}
    data-snooze-entity-id={target.entityId}
    // At its end stands the palette's key to close it.
    className={cn('flex max-w-full min-w-0 items-start gap-2 pr-12', className)}
    {...attributes}
  >
    <Pill>{labelForSnoozeEntity(target.entityType)}</Pill>
    <div className="min-w-0 flex-1">
      <p className="type-row truncate text-ink-1">{target.sourceTitle || UNTITLED}</p>
      {target.sourcePreview && <p className="type-secondary truncate text-ink-3">{target.sourcePreview}</p>}
    </div>
  </div>
)
