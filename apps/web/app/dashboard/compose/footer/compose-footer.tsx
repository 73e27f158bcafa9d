import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useRef, useState } from 'react'
import { AttachMenu } from './attach-menu.tsx'
import { type ComposeMenu, ComposerMenu, type MenuControl } from './compose-menu.tsx'
import { DraftStatus } from './draft-status.tsx'
import { type PendingTime, SendLaterMenu } from './send-later-menu.tsx'
import { formatSendLater } from './send-later.ts'
import { SendButton } from '../send-button.tsx'
import type { ComposeCore } from '../core/use-compose-core.ts'

export type { ComposeMenu }

const ClockGlyph = SEMANTIC_ICONS['status.time']
const ClearGlyph = SEMANTIC_ICONS['action.close']

export interface ComposeFooterProps extends MenuControl {
  core: ComposeCore
  onSend: () => void
  attach?: boolean
  /** Whether it offers sending and scheduling. Default: true. */
  send?: boolean
  /** Whether it shows the shortcut. Default: false. */
  hint?: boolean
  /** The caller's own condition for sending. Default: true. */
  ready?: boolean
  now?: () => Date
}

const currentTime = () => new Date()

function sendWords(hasFailed: boolean, when: string | null) {
  if (hasFailed) return { label: 'Retry', title: 'Retry (⌘↵)' }
  return when ? { label: 'Schedule', title: `Schedule for ${when} (⌘↵)` } : { label: 'Send', title: 'Send (⌘↵)' }
}

export function ComposeFooter({
  core,
  menu,
  onMenu,
  onSend,
  attach = true,
  send = true,
  hint = false,
  ready = true,
  now = currentTime,
}: ComposeFooterProps) {
  const [pendingTime, setPendingTime] = useState<PendingTime | null>(null)
  /** False only while the fields of "Send later" hold a time that can't be set. */
  const isTimeReady = pendingTime?.at !== null
  const sendButton = useRef<HTMLButtonElement>(null)
  const canSchedule = send && !core.isLinkedIn
  const scheduled = canSchedule && core.scheduledFor ? new Date(core.scheduledFor) : null
  const when = scheduled && formatSendLater(scheduled, now())

  function schedule(date: Date) {
    core.setScheduledFor(date.toISOString())
    onMenu(null)
  }

  const laterButton = (
    <IconButton aria-label="Send later" title="Send later">
      <ClockGlyph />
    </IconButton>
  )
  return (
    <div data-compose-footer="" className="flex min-h-13 shrink-0 items-center gap-1 py-2 pr-3 pl-2">
      {attach && !core.isLinkedIn && core.canEditAttachments && (
        <AttachMenu menu={menu} onMenu={next => isTimeReady && onMenu(next)} onFiles={core.addFiles} />
      )}
      {canSchedule && (
        <ComposerMenu
          name="later"
          label="Send later"
          trigger={laterButton}
          menu={menu}
          onMenu={onMenu}
          // A typed time counts without "Set". A proposed one counts for Send and Tab, but not for a click elsewhere.
          onLeave={({ reason, event }) => {
            const isOnSend = sendButton.current?.contains(event.target as Node)
            if (pendingTime?.at && (!pendingTime.isProposed || reason === 'focus-out' || isOnSend))
              schedule(pendingTime.at)
            return isTimeReady
          }}
          className="w-84"
        >
          <SendLaterMenu value={scheduled} now={now} onPick={schedule} onPendingTime={setPendingTime} />
        </ComposerMenu>
      )}
      {when && (
        <span className="flex h-6 shrink-0 items-center gap-0.5 rounded-pill bg-brand-tint pr-0.5 pl-2.5 text-xs font-medium text-ink-1">
          Sends {when}
          <IconButton
            size="sm"
            aria-label="Send now instead"
            title="Send now instead"
            className="size-5 rounded-pill"
            // The keyboard stays where the user writes.
            onMouseDown={event => event.preventDefault()}
            onClick={() => core.setScheduledFor('')}
          >
            <ClearGlyph />
          </IconButton>
        </span>
      )}
      <div role="status" className="flex min-w-0 flex-1 items-center gap-1.5 px-2 text-xs text-ink-3">
        <DraftStatus core={core} />
      </div>
      {hint && (
        <span aria-hidden="true" className="mr-2 text-xs text-ink-4">
          ⌘↵
        </span>
      )}
      {send && (
        <SendButton
          ref={sendButton}
          on={ready && !core.sendDisabled && isTimeReady}
          busy={core.sending}
          onClick={onSend}
          onInactiveClick={() => void core.explainInactiveSend()}
          {...sendWords(core.issueKind === 'send', when)}
          {...(!isTimeReady && { title: 'Check when it is to be sent' })}
        />
      )}
    </div>
  )
}
