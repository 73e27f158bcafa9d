import type { ReactNode } from 'react'

/** What is seen of the browser's extension. */
export const ExtensionStateProvider = ({ children }: { children: ReactNode }) => children
