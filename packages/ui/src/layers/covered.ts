import { createContext, use } from 'react'

/**
 * Whether the views below are covered: they stay as they are, but nothing of them can be seen, reached or read out.
 * Their layers lie elsewhere in the page, and are covered with them.
 */
export const CoveredContext = createContext(false)

export const COVERED = '[content-visibility:hidden]'

/** The class of an element whose content is such a view. */
export const useCover = () => (use(CoveredContext) ? COVERED : undefined)
