import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'

const BackGlyph = SEMANTIC_ICONS['navigation.back']
const BACK = 'Back'

export const POPOVER_ROW = `flex w-full items-center gap-2.5 rounded-sm px-2.5 py-1.5 text-left transition-colors hover:bg-surface-2 ${focusRing}`

export const TwoLines = ({ title, line }: { title: string; line: string }) => (
  <span className="flex min-w-0 flex-1 flex-col gap-0.5">
    <span className="type-row-dense truncate text-ink-1">{title}</span>
    <span className="type-caption truncate text-ink-3">{line}</span>
  </span>
)

export interface StepProps {
  onBack: () => void
  /** With the chosen domains or addresses. */
  onConfirm: (senders: string[]) => void
}

interface StepFrameProps {
  title: string
  lead: string
  confirmLabel: string
  isValid: boolean
  onBack: () => void
  onConfirm: () => void
  children: ReactNode
}

export const StepFrame = ({ title, lead, confirmLabel, isValid, onBack, onConfirm, children }: StepFrameProps) => (
  <div className="flex flex-col gap-2">
    <div className="flex items-center gap-1">
      <IconButton size="sm" aria-label={BACK} onClick={onBack}>
        <BackGlyph />
      </IconButton>
      <h2 className="type-label text-ink-1">{title}</h2>
    </div>
    <p className="type-caption px-2.5 text-ink-3">{lead}</p>
    {children}
    <Button size="sm" className="mx-2.5 mt-1 mb-2 self-end" disabled={!isValid} onClick={onConfirm}>
      {confirmLabel}
    </Button>
  </div>
)
