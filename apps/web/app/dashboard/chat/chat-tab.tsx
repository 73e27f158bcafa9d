import type { ReactNode } from 'react'

/** Whether the panel shows the conversation or its history. */
export const ChatTabProvider = ({ children }: { children: ReactNode }) => children
