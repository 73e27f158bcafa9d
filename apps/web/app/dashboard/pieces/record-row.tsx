import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import type { DOMAttributes, ReactNode } from 'react'
import { useLocalRouter } from '../navigation/router.ts'

export interface RecordRowProps extends Pick<
  DOMAttributes<Element>,
  'onPointerEnter' | 'onPointerMove' | 'onPointerLeave' | 'onFocus' | 'onBlur'
> {
  /** A portrait or a glyph, 40 pixels wide. */
  leading: ReactNode
  name: string
  line?: ReactNode
  /** Stands at the end, such as a time. */
  trailing?: ReactNode
  /** Whether the user has yet to see it. Default: false. */
  isNew?: boolean
  /** The page that the row leads to. */
  href?: string | undefined
  /** What a row without a page does instead. */
  onActivate?: (() => void) | undefined
}

/** One thing of a list: who or what it is, and a line about it. */
export function RecordRow({
  leading,
  name,
  line,
  trailing,
  isNew = false,
  href,
  onActivate,
  ...handlers
}: RecordRowProps) {
  const { push } = useLocalRouter()
  return (
    <InteractiveRow
      activationLabel={`Open ${name}`}
      onActivate={href === undefined ? onActivate : () => push(href)}
      {...handlers}
      className="mx-3 flex h-16 items-center gap-3.5 rounded-lg px-3"
    >
      {leading}
      <div className="min-w-0 flex-1">
        <p className={`truncate text-[14px] leading-5 ${isNew ? 'font-semibold' : 'font-medium'} text-ink-1`}>{name}</p>
        {line && <p className="type-secondary truncate text-ink-3">{line}</p>}
      </div>
      {trailing && <div className="type-meta shrink-0 text-ink-4">{trailing}</div>}
    </InteractiveRow>
  )
}
