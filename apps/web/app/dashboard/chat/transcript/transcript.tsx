import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { ReactNode, UIEvent } from 'react'
import type { WorkingLine } from '../../chat-session/thread.ts'
import { ThinkingIndicator } from '../cards/thinking-indicator.tsx'
import type { Presentation, TranscriptEntry } from './message-view.ts'
import { EntryGroups, ThreadGroup, trailOf } from './thread-groups.tsx'
import { useThreadScroll } from './use-thread-scroll.ts'

const LatestIcon = SEMANTIC_ICONS['action.latest']

export interface TranscriptProps {
  presentation: Presentation
  /** Oldest first. */
  entries: readonly TranscriptEntry[]
  working?: WorkingLine | null | undefined
  /** Default: while a working line shows that is not settled. */
  busy?: boolean | undefined
  /** Usually a `TurnErrorRow`. */
  error?: ReactNode
  conversationId?: string | null | undefined
  /** Grows by one with each send, which pins the new question at the top. */
  sendCount?: number | undefined
  onScroll?: ((event: UIEvent<HTMLDivElement>) => void) | undefined
  /** Replaces the thread, for the empty and the opening state. */
  children?: ReactNode
}

/** The scrolling column of one conversation. It brings the markdown renderer with it: load it lazily. */
export function Transcript({ conversationId = null, sendCount = 0, ...props }: TranscriptProps) {
  const { presentation, entries, working, busy, error, children } = props
  const { scrollRef, contentRef, spacerRef, onScroll, showLatest, toLatest } = useThreadScroll({
    conversationId,
    sendCount,
  })
  const trail = trailOf(entries.at(-1), true)
  const handleScroll = (event: UIEvent<HTMLDivElement>) => {
    onScroll()
    props.onScroll?.(event)
  }
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <div
        ref={scrollRef}
        data-thread-scroll=""
        onScroll={handleScroll}
        className="relative min-h-0 flex-1 overflow-x-hidden overflow-y-auto pb-(--ask-inset) transition-[padding] duration-(--dur-base) [overflow-anchor:none] [scrollbar-gutter:stable_both-edges]"
      >
        {children || (
          <div
            role="log"
            aria-relevant="additions"
            aria-busy={busy ?? Boolean(working && !working.settled)}
            data-presentation={presentation}
            className="thread-text mx-auto flex min-h-full flex-col justify-end p-(--thread-gutter) data-[presentation=page]:max-w-[calc(var(--thread-column)+2*var(--thread-gutter))]"
          >
            <div ref={contentRef}>
              <EntryGroups entries={entries} presentation={presentation} />
              {working && (
                <ThreadGroup lead="working" after={trail}>
                  <div data-thread-row="working">
                    <ThinkingIndicator
                      current={working.label}
                      settled={working.settled}
                      compact={presentation === 'panel'}
                    />
                  </div>
                </ThreadGroup>
              )}
              {error && (
                <ThreadGroup lead="error" after={working ? 'working' : trail}>
                  <div data-thread-row="error">{error}</div>
                </ThreadGroup>
              )}
            </div>
            <div ref={spacerRef} data-thread-spacer="" aria-hidden="true" className="shrink-0" />
          </div>
        )}
      </div>
      {showLatest && (
        <IconButton
          data-thread-latest=""
          tooltip="Latest"
          onClick={toLatest}
          className="absolute bottom-2 left-1/2 mb-(--ask-inset) -translate-x-1/2 animate-overlay-enter rounded-pill bg-surface-3 text-ink-2 shadow-popover"
        >
          <LatestIcon />
        </IconButton>
      )}
    </div>
  )
}
