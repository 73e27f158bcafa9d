import type { ReactNode } from 'react'

/** A key as it is printed on the keyboard. */
export const KeyCap = ({ children }: { children: ReactNode }) => (
  <kbd className="type-meta inline-flex h-[18px] min-w-[18px] shrink-0 items-center justify-center rounded-xs border border-hairline-strong px-1 leading-none text-ink-3">
    {children}
  </kbd>
)
