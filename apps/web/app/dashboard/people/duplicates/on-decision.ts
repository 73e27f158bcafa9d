import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { parkFocus } from '../../navigation/keep-focus.ts'

/** For a button that decides an item, and goes with it. */
export const onDecision = (decide: () => unknown) =>
  onSingleClick(() => {
    parkFocus()
    decide()
  })
