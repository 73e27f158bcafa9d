import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'

/** The icon stands at one place whether the sidebar is open or not; its edge cuts the words off. */
export const sidebarRow = `flex h-8 w-full shrink-0 items-center gap-3 overflow-hidden rounded-md px-3 text-sm font-medium whitespace-nowrap transition-colors select-none hover:bg-tab-pill hover:text-ink-1 ${focusRing}`
