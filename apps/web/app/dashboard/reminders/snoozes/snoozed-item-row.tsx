import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useDispatchSnoozeCancel } from '@zenqo/hooks/local-actions/work.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import { Pill } from '@zenqo/ui/buttons/pill.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RowActionSlot } from '@zenqo/ui/rows/row-action-slot.tsx'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useState } from 'react'
import { useLocalRouter } from '../../navigation/router.ts'
import { RowActionButton } from '../../pieces/row-action-button.tsx'
import { labelForSnoozeEntity } from '../../pieces/snooze-target-chip.tsx'
import { useBusy } from '../../pieces/use-busy.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { fmtDayTime } from '../../times/quick-times.ts'
import { ReminderRow } from '../tasks/reminder-row.tsx'
import { toastFailure, toastSuccess } from '../tasks/toasts.ts'
import { canHaveRoute, resolveSnoozedRoute } from './snoozed-route.ts'
import type { SnoozedItem } from './use-snoozed-items.ts'

const UNKNOWN_TASK = { description: null, priority: 'none', completed: false, dueAt: null, mentions: [] }

export function SnoozedItemRow({ item, highlighted }: { item: SnoozedItem; highlighted: boolean }) {
  const title = item.sourceTitle || 'Untitled'
  const open = useOpenSource(item, title)
  const cancelSnooze = useDispatchSnoozeCancel()
  const { busy, run } = useBusy()
  const fires = fmtDayTime(item.snoozeUntil, new Date(useLiveNowMs()), useTimezone().timezone, 'EEE, MMM d')
  async function unsnooze() {
    const result = await cancelSnooze(item.id)
    if (result.ok) toastSuccess('Un-snoozed')
    else toastFailure("Couldn't un-snooze", result.message)
  }
  return (
    <ReminderRow
      data-cmd-snooze-id={item.id}
      data-snooze-entity-type={item.entityType}
      activationLabel={`Open snoozed item: ${title}`}
      onActivate={open}
      highlighted={highlighted}
      wraps={!open}
      leading={
        <span className="flex w-18 shrink-0">
          <Pill>{labelForSnoozeEntity(item.entityType)}</Pill>
        </span>
      }
      title={title}
      line={
        <>
          {[item.contextText && `“${item.contextText}”`, item.sourcePreview].filter(Boolean).join(' · ')}
          {!open && <p className="text-ink-4">Source unavailable</p>}
        </>
      }
      trailing={
        <RowActionSlot resting={<span className="type-meta text-ink-4">{fires}</span>}>
          <RowActionButton
            label="Un-snooze"
            Icon={SEMANTIC_ICONS['action.close']}
            disabled={busy}
            onClick={() => void run(unsnooze)}
          />
        </RowActionSlot>
      }
    />
  )
}

/** Undefined once it is known that the snooze leads nowhere. */
function useOpenSource(item: SnoozedItem, title: string) {
  const { db } = useLocalDb()
  const scope = useDashboardScope()
  const signal = useViewLifetime()
  const { push } = useLocalRouter()
  const { openView } = useContextPanelDispatch()
  const [isMissing, setIsMissing] = useState(false)
  const { run } = useBusy()
  async function open() {
    if (!db || !scope) return
    const route = await resolveSnoozedRoute(item, { db, scope, signal })
    if (signal.aborted) return
    if (route.kind === 'none') setIsMissing(true)
    else if (route.kind === 'push-url') push(route.url)
    else openView({ type: 'task', taskId: route.taskId, source: 'manual', known: { ...UNKNOWN_TASK, title } })
  }
  if (isMissing || !canHaveRoute(item.entityType)) return undefined
  // After a failed lookup the row stays as it is, and the next click tries again.
  return () => void run(open).catch((error: unknown) => console.warn('A snoozed item could not be looked up.', error))
}
