import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { SendButton } from '../../compose/send-button.tsx'
import type { ComposeCore } from '../../compose/core/use-compose-core.ts'
import { MODE_LOOKS } from './mode-looks.ts'
import { firstLine } from './reply-prefill.ts'
import type { Dock } from './use-reply-dock.ts'

function sendLabel({ issueKind, sendError, scheduledFor }: ComposeCore): string {
  if (issueKind === 'send' && sendError) return 'Retry'
  return scheduledFor ? 'Schedule' : 'Send'
}

/** The minimised dock: one line, with the start of the draft if there is one. */
export function DockBar({ dock }: { dock: Dock }) {
  const { core } = dock
  const { Glyph } = MODE_LOOKS[dock.mode]
  const isDrafted = !dock.isBlank && !dock.isCleared
  const line = firstLine(core.proseText)
  const label = sendLabel(core)
  return (
    <div className="relative">
      <button
        type="button"
        title="Expand (R)"
        onClick={dock.write}
        className={cn(
          'type-body flex h-12 cursor-text items-center gap-3 rounded-[11px] pr-12 pl-3 text-left text-ink-3',
          // A late second click on the send button must not begin the next reply.
          dock.isCleared ? 'w-[calc(100%-48px)]' : 'w-full',
          focusRing,
        )}
      >
        <span className="flex w-8 shrink-0 justify-center">
          <Glyph size={16} />
        </span>
        <span className="truncate">
          {isDrafted ? <span className="font-medium text-ink-1">Draft</span> : dock.prompt}
          {isDrafted && line && ` · ${line}`}
        </span>
      </button>
      {isDrafted && (
        <SendButton
          className="absolute top-2 right-2"
          on={!core.sendDisabled}
          busy={core.sending}
          label={label}
          title={label}
          onClick={dock.send}
        />
      )}
    </div>
  )
}
