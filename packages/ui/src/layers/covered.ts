import { createContext, use } from 'react'

/**
 * Whether the views below are covered: they stay as they are, but nothing of them can be seen, reached or read out.
 * Their layers lie elsewhere in the page, and are covered with them.
 */
export const CoveredContext = createContext(false)

export const COVERED = '[content-visibility:hidden]'

/** The class of an element whose content is such a view. */
export const useCover = () => (use(CoveredContext) ? COVERED : undefined)

interface CloseRequest {
  cancel(): void
}

/** For a layer's root. A press or a key elsewhere doesn't close a layer that is covered: the user can't know of it. */
export function useKeptWhileCovered<Details extends CloseRequest>(
  onOpenChange: ((open: boolean, details: Details) => void) | undefined,
) {
  const isCovered = use(CoveredContext)
  return (open: boolean, details: Details) => (isCovered ? details.cancel() : onOpenChange?.(open, details))
}
