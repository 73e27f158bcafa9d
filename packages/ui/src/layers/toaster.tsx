/*
 * Turns off sonner's own styling, so that the class names given here make up a toast's look. The
 * icon's colour hangs on the toast's type, through `error` and `success`.
 */
import { Toaster as Primitive } from 'sonner'

/**
 * Pixels from the window's edges. The sides named here have to match `position`, or the distances
 * don't apply.
 */
const PLACE = { bottom: 80, right: 16 }

/** Where toasts appear: `toast` of the package "sonner" shows one. A page has one toaster. */
export const Toaster = () => (
  <Primitive
    position="bottom-right"
    offset={PLACE}
    toastOptions={{
      unstyled: true,
      classNames: {
        toast:
          'zenqo-toast flex min-h-(--toast-height) w-(--width) items-center gap-2.5 rounded-(--toast-radius) bg-(--toast-bg) px-4 py-2.5 font-sans text-sm text-(--toast-ink) shadow-popover',
        title: 'font-medium',
        description: 'mt-0.5 text-ink-3',
        content: 'min-w-0 flex-1',
        icon: 'shrink-0 text-ink-3 [&_svg]:size-4',
        error: '[&_[data-icon]]:text-danger',
        success: '[&_[data-icon]]:text-success',
        actionButton: 'shrink-0 rounded-pill px-2.5 py-1 font-semibold text-ink-1 hover:bg-surface-2',
        cancelButton: 'shrink-0 rounded-pill px-2.5 py-1 font-semibold text-ink-3 hover:bg-surface-2',
      },
    }}
  />
)
