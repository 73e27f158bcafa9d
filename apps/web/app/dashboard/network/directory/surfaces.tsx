/*
 * Provides the contacts and companies screens on top of one shared grid. Each loads its list at
 * the current offset; the grid reports an index as the user scrolls, and the offset worked out
 * from it selects the next window to load. What is passed to the grid as texts and render
 * functions is created once at module level, so it stays the same from render to render.
 */
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useCallback, useState } from 'react'
import {
  type DirectoryCompany,
  type DirectoryContact,
  useCompaniesList,
  useContactsList,
} from '../../people/use-directory-lists.ts'
import { CompanyCard } from './company-card.tsx'
import { ContactCard } from './contact-card.tsx'
import { DirectoryGrid } from './directory-grid.tsx'
import { windowOffsetFor } from './window-offset.ts'

const NO_CONTACTS = {
  icon: SEMANTIC_ICONS['status.people'],
  title: 'No contacts yet',
  body: 'People you add from your inbox and LinkedIn appear here.',
}
const NO_COMPANIES = {
  icon: SEMANTIC_ICONS['status.company'],
  title: 'No companies yet',
  body: 'Companies appear automatically as you build your network.',
}

/**
 * The state holds the stepped offset, not the index: indexes 84 to 143 all give 60, so moving
 * among them changes nothing for the list. The callback is stable because the grid uses it as an
 * effect dependency.
 */
function useDirectoryWindow() {
  const [offset, setOffset] = useState(0)
  return { offset, onRangeChange: useCallback((index: number) => setOffset(windowOffsetFor(index)), []) }
}

/**
 * Created inside the component, this would be a new function on each render and make the viewport
 * rebuild its rows.
 */
const renderContact = (contact: DirectoryContact) => <ContactCard contact={contact} />

export function ContactsSurface() {
  const { offset, onRangeChange } = useDirectoryWindow()
  const list = useContactsList({ offset })
  // For the logos on the cards, which can wait until all people are there.
  useIdentityDirectory('user_companies', list.complete)
  return (
    <DirectoryGrid
      name="Contacts"
      list={list}
      empty={NO_CONTACTS}
      onRangeChange={onRangeChange}
      renderCard={renderContact}
    />
  )
}

const renderCompany = (company: DirectoryCompany) => <CompanyCard company={company} />

export function CompaniesSurface() {
  const { offset, onRangeChange } = useDirectoryWindow()
  const list = useCompaniesList({ offset })
  return (
    <DirectoryGrid
      name="Companies"
      list={list}
      empty={NO_COMPANIES}
      onRangeChange={onRangeChange}
      renderCard={renderCompany}
    />
  )
}
