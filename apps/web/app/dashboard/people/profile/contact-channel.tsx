import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { type MouseEvent, useRef } from 'react'
import { Link } from '../../navigation/link.tsx'
import { EXTERNAL } from '../entity/entity-pieces.tsx'
import type { ChannelRow } from './about-rules.ts'

const ROW = 'flex min-w-0 items-center gap-3 rounded-md p-2 text-left'
const PRESSABLE_ROW = cn(ROW, 'transition-colors hover:bg-surface-1', focusRing)
const DRAG_PIXELS = 4

export function ContactChannel({ row, onEmail }: { row: ChannelRow; onEmail: (address: string) => void }) {
  const isEmail = row.channel === 'email'
  const Icon = SEMANTIC_ICONS[isEmail ? 'action.email' : 'action.phone']
  const value = useRef<HTMLSpanElement>(null)
  const pressedX = useRef(0)
  /** Who drags over a number or an address wants to copy it, and not to call or write. */
  const pressable = {
    className: PRESSABLE_ROW,
    draggable: false,
    onMouseDown: ({ clientX }: MouseEvent) => void (pressedX.current = clientX),
    onClickCapture(event: MouseEvent) {
      if (event.detail === 0 || Math.abs(event.clientX - pressedX.current) < DRAG_PIXELS) return
      event.preventDefault()
      event.stopPropagation()
      // A drag that began beside the text leaves what was marked before.
      const selection = getSelection()!
      const isMarked = !selection.isCollapsed && selection.containsNode(value.current!, true)
      if (!isMarked) selection.selectAllChildren(value.current!)
    },
  }
  const content = (
    <>
      <Icon aria-hidden="true" size={16} className="shrink-0 text-ink-3" />
      <span className="min-w-0">
        <span className="type-caption block text-ink-3">{row.label}</span>
        <span ref={value} className="type-secondary block truncate text-ink-1 select-text">
          {row.value}
        </span>
      </span>
    </>
  )
  if (isEmail) {
    return (
      <button type="button" {...pressable} onClick={() => onEmail(row.value)}>
        {content}
      </button>
    )
  }
  if (!row.href) return <div className={ROW}>{content}</div>
  return (
    <Link href={row.href} {...EXTERNAL} {...pressable}>
      {content}
    </Link>
  )
}
