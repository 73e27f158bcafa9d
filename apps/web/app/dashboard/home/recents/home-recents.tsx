import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { PlaceholderBar } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import type { MouseEvent } from 'react'
import { FILES_HREF } from '../../navigation/addresses.ts'
import { homeConversationHref } from '../../navigation/conversation-address.ts'
import { Link } from '../../navigation/link.tsx'
import { type AskExample, HomeExamples } from './home-examples.tsx'
import type { RecentRow } from './recent-rows.ts'
import { useHomeRecents } from './use-home-recents.ts'

const RECENTS_LABEL = 'Recents'
const FILES_LABEL = 'Files'
const ForwardGlyph = SEMANTIC_ICONS['navigation.forward']
const TITLE_WIDTHS = [210, 260, 180, 240, 200]
const LINE_WIDTHS = [320, 380, 260, 340, 300]
const FILES_LOOK = '-mr-2.5 flex h-7 items-center gap-0.5 rounded-pill pr-1.5 pl-2.5 text-sm text-ink-3'

interface HomeRecentsProps {
  isShown: boolean
  /** How many rows fit. */
  limit: number
  onAsk: AskExample
  onOpen: (conversationId: string) => void
}

export function HomeRecents({ isShown, limit, onAsk, onOpen }: HomeRecentsProps) {
  const { rows, isLoading } = useHomeRecents(isShown)
  if (!rows && !isLoading) return null
  if (rows?.length === 0) return <HomeExamples onAsk={onAsk} />
  return (
    <PlaceholderGroup loading={!rows} placeholder={<RecentsPlaceholder limit={limit} />}>
      <section aria-label={RECENTS_LABEL}>
        <RecentsHead link />
        <ul className="-mx-4">
          {rows?.slice(0, limit).map(row => (
            <RecentLink key={row.id} row={row} onOpen={onOpen} />
          ))}
        </ul>
      </section>
    </PlaceholderGroup>
  )
}

function RecentsHead({ link }: { link: boolean }) {
  const files = (
    <>
      {FILES_LABEL}
      <ForwardGlyph aria-hidden="true" size={14} />
    </>
  )
  return (
    <div className="mb-1.5 flex items-center justify-between">
      <h2 className="section-label">{RECENTS_LABEL}</h2>
      {link ? (
        <Link
          href={FILES_HREF}
          className={cn(FILES_LOOK, 'transition-colors hover:bg-surface-2 hover:text-ink-1', focusRing)}
        >
          {files}
        </Link>
      ) : (
        <span className={FILES_LOOK}>{files}</span>
      )}
    </div>
  )
}

function RecentLink({ row: { id, title, line, updatedAt }, onOpen }: { row: RecentRow; onOpen: (id: string) => void }) {
  function openInPlace(event: MouseEvent) {
    if (event.button !== 0 || event.metaKey || event.ctrlKey || event.shiftKey) return
    event.preventDefault()
    onOpen(id)
  }
  return (
    <li>
      <a
        href={homeConversationHref(id)}
        onClick={openInPlace}
        className={cn(
          'grid h-15 grid-cols-[1fr_auto] content-center items-baseline gap-x-8 rounded-lg px-4 hover:bg-surface-1',
          focusRing,
        )}
      >
        <span className="type-body truncate font-medium text-ink-1">{title}</span>
        <Time iso={updatedAt} mode="message" tooltip="off" className="type-caption text-ink-4 tabular-nums" />
        {line && <span className="type-secondary truncate text-ink-3">{line}</span>}
      </a>
    </li>
  )
}

const RecentsPlaceholder = ({ limit }: { limit: number }) => (
  <>
    <RecentsHead link={false} />
    {TITLE_WIDTHS.slice(0, limit).map((width, index) => (
      <div key={width} className="flex h-15 flex-col justify-center gap-2.5">
        <PlaceholderBar width={width} />
        <PlaceholderBar width={LINE_WIDTHS[index]!} tone="secondary" size="meta" />
      </div>
    ))}
  </>
)
