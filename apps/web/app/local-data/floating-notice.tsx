import type { ReactNode } from 'react'

/**
 * Says how a view's data stands, under its top bar: at the lower edge lie the fields for writing to Qiro and mails. The
 * live region is there before its text, so that the text is read out.
 */
export const FloatingNotice = ({ isShown, children }: { isShown: boolean; children: ReactNode }) => (
  <div role="status" className="pointer-events-none absolute inset-x-6 top-16 z-(--layer-raised) flex justify-center">
    {isShown && (
      <div className="zenqo-motion-fade type-secondary pointer-events-auto flex animate-overlay-enter items-center gap-3 rounded-lg border border-hairline bg-surface-3 px-4 py-2.5 text-ink-2 shadow-popover">
        {children}
      </div>
    )}
  </div>
)
