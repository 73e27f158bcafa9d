import type { Stop } from '@zenqo/contracts/time.ts'
import { createContext, use, useLayoutEffect } from 'react'

/** Registers people who are on screen; returns the withdrawal. */
export const ContactPreparationContext = createContext<(contactIds: readonly string[]) => Stop>(() => () => {})

/** Has these people read ahead of time while the view is shown, so that a hover opens their rail at once. */
export function usePrepareContacts(ids: readonly (string | null | undefined)[]): void {
  const register = use(ContactPreparationContext)
  const key = JSON.stringify([...new Set(ids.filter(Boolean))].sort())
  useLayoutEffect(() => {
    const contactIds: string[] = JSON.parse(key)
    return contactIds.length > 0 ? register(contactIds) : undefined
  }, [register, key])
}
