import type { ReactNode } from 'react'
import { ContactContextDataProvider } from '../../people/contact-context-data.tsx'
import { ContextPanelProvider } from '../../rail/context-panel.tsx'
import { useSecurityKey } from '../providers/use-security-key.ts'

/** The rail starts over with every new scope or lease. The children don't remount: a lease lapses after every sleep. */
export const ScopedContextPanelProvider = ({ children }: { children: ReactNode }) => (
  <ContextPanelProvider securityKey={useSecurityKey()}>
    <ContactContextDataProvider>{children}</ContactContextDataProvider>
  </ContextPanelProvider>
)
