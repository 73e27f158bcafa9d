import type { ShellWindow } from '../../../platform/desktop-shell.ts'

/** Whether the user sees the window, or has minimised it. */
export const isOpen = (window: ShellWindow) => !window.isDestroyed && (window.isVisible || window.isMinimized)
