import type { ReactNode } from 'react'
import { ContactContextDataProvider } from '../../people/contact-context-data.tsx'
import { ContextPanelProvider } from '../../rail/context-panel.tsx'
import { useSecurityKey } from '../providers/use-security-key.ts'

/** The rail starts over with every new scope, and when the access to it ends. The children don't remount. */
export const ScopedContextPanelProvider = ({ children }: { children: ReactNode }) => (
  <ContextPanelProvider securityKey={useSecurityKey()}>
    <ContactContextDataProvider>{children}</ContactContextDataProvider>
  </ContextPanelProvider>
)
