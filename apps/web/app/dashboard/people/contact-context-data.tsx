import { isUuid } from '@zenqo/contracts/fields.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { limits } from '@zenqo/local-db/schema/loading-policies.ts'
import { createContext, startTransition, use, useCallback, useState, type ReactNode } from 'react'
import { ContactPreparationContext } from '../rail/contact-preparation.ts'
import { useContextPanelState } from '../rail/context-panel.tsx'
import { type ContactSelection, useContactContextQuery } from './context/use-contact-context-query.ts'

/** A list on screen (`visible`), which needs profiles only, or a mounted person rail, which needs everything. */
export interface ContactInterest {
  contacts: readonly string[]
  /** The messages that the server's mail search named. */
  mailbox: readonly string[]
  visible: boolean
}

export type ContactContextValue = ReturnType<typeof useContactContextQuery> & {
  register(interest: ContactInterest): Stop
}

const ContactContext = createContext<ContactContextValue | null>(null)

export function useContactContextData(): ContactContextValue {
  const value = use(ContactContext)
  if (!value) throw new Error('useContactContextData must be used within ContactContextDataProvider')
  return value
}

/** Reads the data of all person rails, and the profiles of the people on screen, in one batch. */
export function ContactContextDataProvider({ children }: { children: ReactNode }) {
  const [interests, setInterests] = useState<readonly ContactInterest[]>([])
  const register = useCallback((interest: ContactInterest) => {
    setInterests(all => [...all, interest])
    return () => setInterests(all => all.filter(other => other !== interest))
  }, [])
  const registerVisible = useCallback((contacts: readonly string[]) => {
    const interest: ContactInterest = { contacts, mailbox: [], visible: true }
    // A list that comes into view is painted first.
    startTransition(() => setInterests(all => [...all, interest]))
    return () => startTransition(() => setInterests(all => all.filter(other => other !== interest)))
  }, [])
  // The shown contact is read at once, before its panel has loaded and registered.
  const { view } = useContextPanelState().state
  const query = useContactContextQuery(selectContacts(interests, view?.type === 'profile' ? view.contactId : undefined))
  return (
    <ContactPreparationContext value={registerVisible}>
      <ContactContext value={{ ...query, register }}>{children}</ContactContext>
    </ContactPreparationContext>
  )
}

/** An id that is no UUID would fail the statement of the whole batch. */
const distinctIds = (ids: readonly unknown[]) => [...new Set(ids.filter(isUuid).map(id => id.toLowerCase()))]

function selectContacts(interests: readonly ContactInterest[], shownId: string | undefined): ContactSelection {
  const contactsOf = (visible: boolean) => interests.flatMap(each => (each.visible === visible ? each.contacts : []))
  const visibleIds = distinctIds(contactsOf(true)).slice(0, limits.referenceIds)
  const historyIds = distinctIds([shownId, ...contactsOf(false)]).sort()
  return {
    profileIds: [...new Set([...visibleIds, ...historyIds])].sort(),
    historyIds,
    mailboxIds: interests.flatMap(({ mailbox }) => mailbox),
  }
}
