import { useDispatchSnoozeCancel } from '@zenqo/hooks/local-actions/work.ts'
import { toast } from 'sonner'
import { parkFocus } from '../navigation/keep-focus.ts'
import { SnoozeMetaStrip } from '../pieces/snooze-meta-strip.tsx'
import { openSnoozePalette } from '../shell-signals/signals.ts'
import type { SnoozeTarget } from '../shell-signals/snooze-target.ts'
import { useSnoozeForEntity } from './use-snooze-for-entity.ts'

const ERROR_TOAST_MS = 3000

/** Shows the target's pending snooze, if it has one, and offers to cancel or move it. */
export function PendingSnoozeStrip({ target }: { target: SnoozeTarget }) {
  const snooze = useSnoozeForEntity(target.entityType, target.entityId)
  const cancelSnooze = useDispatchSnoozeCancel()
  if (!snooze) return null
  async function unsnooze(id: string) {
    parkFocus()
    const result = await cancelSnooze(id)
    if (!result.ok) toast.error("Couldn't un-snooze", { description: result.message, duration: ERROR_TOAST_MS })
  }
  return (
    <SnoozeMetaStrip
      className="flex-wrap justify-end gap-y-1 [&>div]:basis-4/5"
      firesAt={snooze.snoozeUntil}
      contextText={snooze.contextText}
      onUnsnooze={() => void unsnooze(snooze.id)}
      onReschedule={() => openSnoozePalette({ ...target, existingSnoozeId: snooze.id })}
    />
  )
}
