import type { ReactNode } from 'react'

/** Examples side by side. */
export const Row = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-4">{children}</div>
)

/** Examples under one another, each with a name when it needs one. */
export const Stack = ({ children }: { children: ReactNode }) => <div className="flex flex-col gap-4">{children}</div>
