/*
 * Supplies what the layer's steps have in common: the row at the top, the heading and the class of
 * a wide button.
 */
import { BackPill } from '@zenqo/ui/buttons/back-pill.tsx'
import { Mark } from '@zenqo/ui/icons/mark.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'

export const WIDE_BUTTON = 'h-12 w-full rounded-lg text-body'

const COPY = { home: 'zenqo home', back: 'Back' }

/** Where every step begins, so that nothing jumps from one to the next. */
export const TopRow = ({
  onClose,
  onBack,
}: {
  /**
   * Without it the mark is a plain picture rather than a button, so nothing suggests a way out.
   */
  onClose?: (() => void) | undefined
  /**
   * Without it the pill is missing, but the row's fixed height keeps the content below in place.
   */
  onBack?: (() => void) | undefined
}) => (
  <div className="mb-9 flex h-9 items-center justify-between">
    {onClose ? (
      <button type="button" aria-label={COPY.home} className={cn('rounded-sm', focusRing)} onClick={onClose}>
        <ProductMark />
      </button>
    ) : (
      <ProductMark />
    )}
    {onBack && <BackPill onClick={onBack}>{COPY.back}</BackPill>}
  </div>
)

/**
 * Hidden from screen readers; where it sits in a button, the button's label names it.
 */
const ProductMark = () => <Mark aria-hidden="true" className="size-[30px] text-ink-1" />

export const StepHeading = ({ children }: { children: ReactNode }) => (
  <h1 className="mb-7 type-statement text-ink-1">{children}</h1>
)
