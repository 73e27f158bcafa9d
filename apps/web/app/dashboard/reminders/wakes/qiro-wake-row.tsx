import type { WakeView } from '@zenqo/contracts/wakes.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RowActionSlot } from '@zenqo/ui/rows/row-action-slot.tsx'
import { type RowAction, RowOverflowMenu } from '@zenqo/ui/rows/row-overflow-menu.tsx'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { CompletionButton, ReminderRow } from '../tasks/reminder-row.tsx'
import { moveTargets } from './move-targets.ts'
import type { QiroWakes } from './use-qiro-wakes.ts'

const ClockGlyph = SEMANTIC_ICONS['status.time']

export function QiroWakeRow({ wake, state: { busy, done, actions } }: { wake: WakeView; state: QiroWakes }) {
  const isDone = done.has(wake.id)
  const disabled = busy || isDone
  const targets = moveTargets(new Date(useLiveNowMs()), useTimezone().timezone)
  // A repeating instruction has its own schedule.
  const isMovable = !(wake.instructionId && wake.repeat)
  const menu: RowAction[] = [
    ...(isMovable ? targets : []).map(({ key, label, at }) => ({
      key,
      label,
      icon: ClockGlyph,
      disabled,
      onSelect: () => void actions?.move(wake, at),
    })),
    {
      key: 'cancel',
      label: wake.instructionId ? 'Pause' : 'Cancel',
      icon: SEMANTIC_ICONS['action.close'],
      danger: true,
      disabled,
      onSelect: () => void actions?.cancel(wake),
    },
  ]
  return (
    <ReminderRow
      data-qiro-wake-id={wake.id}
      leading={
        wake.completable ? (
          <CompletionButton
            aria-label="Complete reminder"
            done={isDone}
            disabled={isDone}
            onClick={() => actions?.complete(wake)}
          />
        ) : (
          <ClockGlyph aria-hidden="true" size={20} className="shrink-0 text-ink-4" />
        )
      }
      title={wake.title}
      done={isDone}
      line={<span className="tabular-nums">{[wake.local, wake.preview].filter(Boolean).join(' · ')}</span>}
      repeats={wake.repeat}
      trailing={
        <RowActionSlot>
          <RowOverflowMenu label="Reminder actions" actions={menu} />
        </RowActionSlot>
      }
    />
  )
}
