import type { MouseEvent } from 'react'
import { parkFocus } from '../../navigation/keep-focus.ts'

/**
 * For a button that decides an item. The next item takes its place at once, so the second click of a double click would
 * decide that too.
 */
export const onSingleClick = (decide: () => unknown) => (event: MouseEvent) => {
  if (event.detail > 1) return
  parkFocus()
  decide()
}
