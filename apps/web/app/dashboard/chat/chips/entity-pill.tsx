import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { HTMLAttributes, ReactNode } from 'react'

// The panel shrinks chips through the `--chip-*` variables.
export const ENTITY_PILL_CLASS =
  'relative -top-[0.5px] my-px inline-flex h-[var(--chip-height,26px)] max-w-full items-center gap-1.5 rounded-md bg-ink-1/6 pr-2 pl-[3px] align-middle text-[length:var(--chip-text,var(--text-body))] font-medium text-ink-1 not-italic'
export const INTERACTIVE_PILL_CLASS = `${ENTITY_PILL_CLASS} cursor-pointer transition-colors hover:bg-ink-1/12 ${focusRing}`

/** The square that holds a chip's icon or initials. */
export const EntityPlate = ({ children }: { children: ReactNode }) => (
  <span
    aria-hidden="true"
    className="grid size-[var(--chip-plate,20px)] shrink-0 place-items-center rounded-[5px] bg-ink-1/8 text-[9px] leading-none font-semibold text-ink-2 select-none [&>svg]:size-3"
  >
    {children}
  </span>
)

export const EntityName = ({ children }: { children: string }) => <span className="truncate">{children}</span>

interface EntityPillProps extends HTMLAttributes<HTMLElement> {
  name: string
  /** Makes the pill a button. */
  onOpen: (() => void) | undefined
}

export function EntityPill({ name, onOpen, title, ...attributes }: EntityPillProps) {
  if (!onOpen) return <span className={ENTITY_PILL_CLASS} {...attributes} />
  return (
    <button
      type="button"
      aria-label={`Open ${name}`}
      title={title}
      onClick={onOpen}
      className={INTERACTIVE_PILL_CLASS}
      {...attributes}
    />
  )
}
