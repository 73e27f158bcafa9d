import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useRef, useState, type CSSProperties, type ReactNode } from 'react'
import type { ChatTab } from '../../chat/chat-tab.tsx'
import { HOME_COMPOSER, HOME_FRAME_HEIGHT, HOME_HEAD, homeGeometry, useHeight } from './geometry.ts'
import type { SurfaceMode } from './use-surface-mode.ts'

/** From the transcript's lower edge to the stage's, beside the composer's own height. */
const DOCK_MARGIN = 34

interface HomeStageProps {
  mode: SurfaceMode
  tab: ChatTab
  head: ReactNode
  composer: ReactNode
  conversation: ReactNode
  renderRecents: (rows: number) => ReactNode
}

/** Places Home's layers. There is one composer, which travels between its two places; `home.css` has the motion. */
export function HomeStage({ mode, tab, head, composer, conversation, renderRecents }: HomeStageProps) {
  const stage = useRef<HTMLDivElement>(null)
  const headRow = useRef<HTMLDivElement>(null)
  const dock = useRef<HTMLDivElement>(null)
  const { top, rows } = homeGeometry(useHeight(stage, HOME_FRAME_HEIGHT))
  const headHeight = useHeight(headRow, HOME_HEAD)
  const composerHeight = useHeight(dock, HOME_COMPOSER)

  const [firstMode, setFirstMode] = useState<SurfaceMode | null>(mode)
  if (firstMode && firstMode !== mode) setFirstMode(null)
  const isResting = mode === 'home'
  const isHistory = !isResting && tab === 'history'

  return (
    <div
      ref={stage}
      data-mode={mode}
      data-animated={firstMode ? undefined : ''}
      className={cn(
        'home-stage relative min-h-0 flex-1 overflow-clip',
        // The minimised drafts would cover the composer's buttons.
        !isResting && 'in-[.zenqo-dashboard:has(>[data-draft-pills])]:mb-14',
      )}
      style={{ '--home-top': `${top}px`, '--home-head': `${headHeight}px` } as CSSProperties}
    >
      <div
        role="tabpanel"
        id={`tabpanel-${tab}`}
        aria-labelledby={`tab-${tab}`}
        inert={isResting}
        className="absolute inset-0 flex flex-col"
        style={{ bottom: isHistory ? 0 : composerHeight + DOCK_MARGIN }}
      >
        {conversation}
      </div>
      <div ref={dock} inert={isHistory} className="home-column home-dock z-(--layer-raised)">
        {composer}
      </div>
      <div inert={!isResting} className="home-column home-rest px-5">
        <div ref={headRow} className="flex min-h-[70px] flex-wrap items-center justify-between gap-x-6 pb-5">
          {head}
        </div>
        <div className="mb-13" style={{ height: Math.max(composerHeight, HOME_COMPOSER) }} />
        {renderRecents(rows)}
      </div>
    </div>
  )
}
