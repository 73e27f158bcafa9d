import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { returnFocusUnderneath } from '../../navigation/keep-focus.ts'
import {
  type ComposeSession,
  pillSessions,
  restoreCompose,
  type SessionMeta,
  setComposePhase,
} from '../compose-sessions.ts'
import { WindowControl } from './window-frame.tsx'

const PILL_LABEL: Record<SessionMeta['tone'], string> = {
  draft: 'Draft',
  device: 'Draft · on this device',
  failed: 'Not saved',
}
const SURFACE = 'zenqo-motion-fade h-12 animate-overlay-enter rounded-pill bg-surface-3 shadow-popover'
const EditGlyph = SEMANTIC_ICONS['action.editDraft']

const DraftSummary = ({ meta }: { meta: SessionMeta }) => (
  <>
    {meta.person ? (
      <PersonAvatar name={meta.title} seed={meta.seed} src={meta.photoUrl} pixels={32} />
    ) : (
      <span className="flex size-8 shrink-0 items-center justify-center rounded-pill bg-tab-pill text-ink-2">
        <EditGlyph size={16} />
      </span>
    )}
    <span className="flex min-w-0 flex-col text-left leading-tight">
      <span className="truncate text-sm font-medium">{meta.title}</span>
      <span className={cn('truncate text-xs', meta.tone === 'failed' ? 'text-danger' : 'text-ink-3')}>
        {PILL_LABEL[meta.tone]}
      </span>
    </span>
  </>
)

/** The minimised drafts. */
export function ComposeDraftPills({
  sessions,
  besideWindow,
}: {
  sessions: readonly ComposeSession[]
  besideWindow: boolean
}) {
  const { shown, overflow } = pillSessions(sessions)
  if (shown.length === 0) return null
  return (
    <div
      data-draft-pills=""
      className={cn(
        'pointer-events-none fixed bottom-4 left-18 z-(--layer-popover) flex justify-end gap-2 transition-[right] *:pointer-events-auto',
        besideWindow ? 'right-148' : 'right-4',
      )}
    >
      {overflow.length > 0 && (
        <DropdownMenu modal={false}>
          <DropdownMenuTrigger asChild>
            <Button variant="neutral" aria-label={`${overflow.length} more drafts`} className={cn(SURFACE, 'w-12')}>
              +{overflow.length}
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent
            aria-label="More drafts"
            aria-labelledby={undefined}
            side="top"
            align="start"
            className="w-60"
          >
            {overflow.map(({ id, meta }) => (
              <DropdownMenuItem key={id} onSelect={() => restoreCompose(id)}>
                <DraftSummary meta={meta} />
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      {shown.map(({ id, meta }) => (
        <div key={id} className={cn(SURFACE, 'flex w-62 min-w-0 items-center pr-2')}>
          <button
            type="button"
            onClick={() => restoreCompose(id)}
            className={cn('flex h-full min-w-0 flex-1 items-center gap-2 rounded-pill pl-2', focusRing)}
          >
            <DraftSummary meta={meta} />
          </button>
          <WindowControl
            label="Open draft"
            icon="action.maximize"
            className="rounded-pill"
            onClick={() => restoreCompose(id)}
          />
          <WindowControl
            label="Close draft"
            icon="action.close"
            className="rounded-pill"
            onClick={() => {
              setComposePhase(id, 'closing')
              returnFocusUnderneath()
            }}
          />
        </div>
      ))}
    </div>
  )
}
