import type { ReactNode } from 'react'

/** A word on the state of a view's data, above its lower edge. Its place is there before it, so that it is read out. */
export const FloatingNotice = ({ isShown, children }: { isShown: boolean; children: ReactNode }) => (
  <div role="status" className="pointer-events-none absolute inset-x-6 bottom-16 flex justify-center">
    {isShown && (
      <div className="zenqo-motion-fade type-secondary pointer-events-auto flex animate-overlay-enter items-center gap-3 rounded-lg border border-hairline bg-surface-3 px-4 py-2.5 text-ink-2 shadow-popover">
        {children}
      </div>
    )}
  </div>
)
