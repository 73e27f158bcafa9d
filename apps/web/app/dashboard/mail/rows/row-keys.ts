import type { KeyboardEvent } from 'react'
import { shortcutKey } from '../../shell-signals/shortcut-key.ts'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'
import { type InboxRowAction, runRowAction } from './row-action.ts'
import { focusAdjacentRow, leaveRow } from './row-focus.ts'

export const STEPS: Readonly<Record<string, 1 | -1>> = { j: 1, ArrowDown: 1, k: -1, ArrowUp: -1 }
const ACTION_KEYS: Readonly<Record<string, string>> = { e: 'archive', '#': 'trash', u: 'read', s: 'star' }
const LEAVING_ACTION_KEYS = ['archive', 'trash']

/** Handles a key on a focused row, and consumes it only if it did something. */
export function handleRowKey(
  event: KeyboardEvent<HTMLElement>,
  actions: readonly InboxRowAction[],
  toggle: (() => void) | undefined,
): void {
  const { repeat, target, currentTarget: row } = event
  const key = shortcutKey(event)
  // React also bubbles the keys of the row's menus here, although they lie elsewhere in the document.
  if (!(target instanceof Node) || !row.contains(target)) return
  if (event.altKey || event.ctrlKey || event.metaKey || isTypingTarget(target)) return

  const step = STEPS[key]
  const action = actions.find(candidate => candidate.key === ACTION_KEYS[key])
  if (step) {
    if (!focusAdjacentRow(row, step)) return
  } else if (repeat) {
    // Held a little long, it would take the next rows too.
    return
  } else if (action) void runAt(row, action)
  else if (key === 'x' && toggle) toggle()
  else return
  event.preventDefault()
}

async function runAt(row: HTMLElement, action: InboxRowAction) {
  const stay = LEAVING_ACTION_KEYS.includes(action.key) ? leaveRow(row) : undefined
  if (!(await runRowAction(action))) stay?.()
}
