import type { ReactNode } from 'react'

export const ScopedContextPanelProvider = ({ children }: { children: ReactNode }) => children
