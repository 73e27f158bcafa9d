import { systemTime } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useCallback, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { CheckIcon } from './icons.tsx'

const TOAST_MS = 2400

/** A short confirmation at the bottom of the window. The caller renders the view; a new flash replaces the last, and an empty one takes it back. */
export function useConnectionToast(): [view: ReactNode, flash: (text: string) => void] {
  const [shown, setShown] = useState<{ text: string } | null>(null)
  useLifetimeEffect(() => (shown ? systemTime.after(TOAST_MS, () => setShown(null)).cancel : undefined), [shown])
  const flash = useCallback((text: string) => setShown(text ? { text } : null), [])
  const view =
    shown &&
    createPortal(
      <div
        role="status"
        className="type-secondary zenqo-motion-fade fixed inset-x-0 bottom-6 z-(--layer-toast) mx-auto flex h-10 w-fit max-w-[calc(100vw-32px)] animate-menu-enter items-center gap-2 rounded-pill bg-(--toast-bg) pr-4 pl-3.5 text-ink-1 shadow-popover"
      >
        <CheckIcon className="shrink-0 text-brand" />
        <span className="truncate">{shown.text}</span>
      </div>,
      document.body,
    )
  return [view, flash]
}
