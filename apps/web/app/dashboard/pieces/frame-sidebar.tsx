import type { Stop } from '@zenqo/contracts/time.ts'
import { createContext, use, useLayoutEffect, type ReactNode } from 'react'
import { createPortal } from 'react-dom'

/** Where the frame has room between the navigation and the page. */
export const FrameSidebarContext = createContext<HTMLElement | null>(null)

/** Puts a page's own list beside the page, for as long as the page is shown. */
export function FrameSidebar({ children }: { children: ReactNode }) {
  const slot = use(FrameSidebarContext)
  useLayoutEffect(() => (slot ? show(slot) : undefined), [slot])
  return slot ? createPortal(children, slot) : children
}

function show(slot: HTMLElement): Stop {
  slot.hidden = false
  return () => {
    slot.hidden = true
  }
}
