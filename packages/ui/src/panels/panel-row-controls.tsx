import { createContext, use, type ReactNode } from 'react'

const PanelRowContext = createContext(false)

/** Tells the controls inside that they stand in a panel's row, where they take their compact size. */
export const PanelRowControls = ({ children }: { children?: ReactNode }) => (
  <PanelRowContext value={true}>{children}</PanelRowContext>
)

export const useInPanelRow = (): boolean => use(PanelRowContext)
