import { Button } from '@zenqo/ui/buttons/button.tsx'
import { DialogDescription, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import type { ReactNode } from 'react'
import type { ConsentCopy } from './consent-copy.ts'
import { ConsentTick, WarnIcon } from './icons.tsx'

// The parts of a consent-style dialog, which other screens use too.

const COPY = { failed: 'Something went wrong', retry: 'Try again', close: 'Close' }

/** For `DialogContent`. The body brings its own padding. */
export const CONSENT_DIALOG_CLASS =
  'max-w-110 gap-0 rounded-xl border-hairline-strong bg-(--connect-sheet) p-0 shadow-[0_24px_60px_rgb(0_0_0/0.4)]'

export const pillClass =
  'type-label relative inline-flex h-9 min-w-34 items-center justify-center gap-2 overflow-hidden rounded-pill bg-(--connect-pill) px-5 text-ink-1 outline-hidden transition-[scale,opacity] duration-(--dur-press) focus-visible:inset-ring-2 focus-visible:inset-ring-focus-ring active:scale-97 active:opacity-80 disabled:opacity-60'

export const linkClass = 'text-ink-1 underline decoration-ink-5 underline-offset-3 hover:decoration-ink-2'

export interface ConsentLayoutProps {
  /** For assistive technology only. */
  title: string
  art: ReactNode
  lede: string
  checks: ConsentCopy['checks']
  action: ReactNode
  foot?: ReactNode
}

export const ConsentLayout = ({ title, art, lede, checks, action, foot }: ConsentLayoutProps) => (
  <div className="flex flex-col px-9 pt-11 pb-7">
    <DialogTitle className="sr-only">{title}</DialogTitle>
    {art}
    <DialogDescription className="type-title-3 mt-6 text-center text-balance text-ink-1">{lede}</DialogDescription>
    <ul className="mt-7 flex flex-col gap-4">
      {checks.map(([heading, body]) => (
        <li key={heading} className="flex gap-3">
          <ConsentTick className="-mt-0.5 shrink-0 text-brand" />
          <div>
            <p className="type-row-dense text-ink-1">{heading}</p>
            <p className="type-secondary mt-0.5 text-ink-3">{body}</p>
          </div>
        </li>
      ))}
    </ul>
    <div className="mt-8 flex flex-col items-center gap-3 text-center">
      {action}
      {foot && <p className="type-caption text-ink-3">{foot}</p>}
    </div>
  </div>
)

export interface StatusBodyProps {
  glyph: ReactNode
  title: string
  description: ReactNode
  /** The buttons. */
  children?: ReactNode
}

/** A centred glyph over a title and a line. */
export const StatusBody = ({ glyph, title, description, children }: StatusBodyProps) => (
  <div className="flex flex-col items-center px-9 py-11 text-center">
    {glyph}
    <DialogTitle className="mt-4">{title}</DialogTitle>
    <DialogDescription className="mt-1.5 text-balance">{description}</DialogDescription>
    {children && <div className="mt-6 -mb-3 flex flex-col items-center gap-1.5">{children}</div>}
  </div>
)

export const ErrorBody = ({ message, onRetry, onClose }: { message: string; onRetry(): void; onClose(): void }) => (
  <StatusBody
    glyph={<WarnIcon size={36} cut="var(--connect-sheet)" className="text-(--state-attention)" />}
    title={COPY.failed}
    description={message}
  >
    <button type="button" className={pillClass} onClick={() => onRetry()}>
      {COPY.retry}
    </button>
    <Button variant="unselected" onClick={() => onClose()}>
      {COPY.close}
    </Button>
  </StatusBody>
)
