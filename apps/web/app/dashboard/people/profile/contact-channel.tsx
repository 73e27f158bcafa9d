import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { MouseEvent } from 'react'
import { Link } from '../../navigation/link.tsx'
import { EXTERNAL } from '../entity/entity-pieces.tsx'
import type { ChannelRow } from './about-rules.ts'

const ROW = 'flex min-w-0 items-center gap-3 rounded-md p-2 text-left'
const PRESSABLE_ROW = cn(ROW, 'transition-colors hover:bg-surface-1', focusRing)

/** Who marks a number or an address to copy it doesn't call or write. */
function keepMarked(event: MouseEvent) {
  if (getSelection()?.isCollapsed !== false) return
  event.preventDefault()
  event.stopPropagation()
}

export function ContactChannel({ row, onEmail }: { row: ChannelRow; onEmail: (address: string) => void }) {
  const isEmail = row.channel === 'email'
  const Icon = SEMANTIC_ICONS[isEmail ? 'action.email' : 'action.phone']
  const content = (
    <>
      <Icon aria-hidden="true" size={16} className="shrink-0 text-ink-3" />
      <span className="min-w-0">
        <span className="type-caption block text-ink-3">{row.label}</span>
        <span className="type-secondary block truncate text-ink-1 select-text">{row.value}</span>
      </span>
    </>
  )
  if (isEmail) {
    return (
      <button type="button" className={PRESSABLE_ROW} onClickCapture={keepMarked} onClick={() => onEmail(row.value)}>
        {content}
      </button>
    )
  }
  if (!row.href) return <div className={ROW}>{content}</div>
  return (
    <Link href={row.href} {...EXTERNAL} draggable={false} className={PRESSABLE_ROW} onClickCapture={keepMarked}>
      {content}
    </Link>
  )
}
