import { useIsSettled } from '@zenqo/ui/lists/list-motion.ts'
import type { ReactNode } from 'react'

/**
 * Takes no room until the user is at the card, so that the status line beside it has the full width. A card that is
 * rendered during a scroll gets its actions when the list stands still. The clip leaves a margin for the focus ring.
 */
export const CardActions = ({ children }: { children: ReactNode }) =>
  useIsSettled() && (
    <div className="-mr-2 flex w-0 shrink-0 items-center justify-end overflow-clip [overflow-clip-margin:4px] group-focus-within/row:w-auto group-hover/row:w-auto has-aria-expanded:w-auto touch:w-auto">
      {children}
    </div>
  )
