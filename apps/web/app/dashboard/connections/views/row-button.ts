import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'

/** A whole row of a card as one button: a tile, then a `RowBody`. */
export const ROW_BUTTON = `flex min-h-13 w-full items-center gap-3 pl-4 text-left text-ink-1 transition-colors not-disabled:not-aria-disabled:hover:bg-surface-2 ${focusRing} focus-visible:rounded-lg focus-visible:-outline-offset-2`
