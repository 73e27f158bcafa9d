import { companyDisplay } from '@zenqo/local-db/display/company.ts'
import { contactDisplay } from '@zenqo/local-db/display/contact.ts'
import { initialsFromName, personInitials } from '@zenqo/ui/people/initials.ts'
import { companyHref, profileHref } from '../../navigation/addresses.ts'
import { searchedCompanies, searchedPeople } from '../../search/searched-tables.ts'
import { createEntityProvider } from './entity-provider.ts'

const COPY = {
  noName: '(no name)',
  noCompany: '(unnamed company)',
  contacts: (count: number) => `${count} contact${count === 1 ? '' : 's'}`,
}

export const peopleProvider = createEntityProvider({
  id: 'people',
  label: 'People',
  priority: 80,
  modes: ['global', 'mention'],
  searched: searchedPeople,
  limit: 8,
  toItem(row, isMention) {
    const { id, fullName, photoUrl, currentTitle, currentCompanyName, headline } = contactDisplay(row)
    const title = fullName.trim() || COPY.noName
    const position = [currentTitle, currentCompanyName].map(text => text?.trim()).filter(Boolean)
    const subtitle = position.join(' @ ') || headline?.trim()
    return {
      title,
      ...(subtitle && { subtitle }),
      avatar: { src: photoUrl, initials: initialsFromName(fullName) },
      intent: isMention
        ? { kind: 'mention-select', contactId: id, fullName: title, photoUrl }
        : { kind: 'navigate', to: profileHref(id) },
    }
  },
})

export const companiesProvider = createEntityProvider({
  id: 'companies',
  label: 'Companies',
  priority: 75,
  modes: ['global', 'mention'],
  isActive: ({ mode, mentionCompanies }) => mode !== 'mention' || mentionCompanies,
  searched: searchedCompanies,
  limit: 6,
  toItem(row, isMention) {
    const { globalCompanyId, companyName, logoUrl, industry, contactCount } = companyDisplay(row)
    const name = companyName.trim()
    if (isMention && !name) return null
    const facts = [industry?.trim(), contactCount > 0 && COPY.contacts(contactCount)]
    const subtitle = facts.filter(Boolean).join(' · ')
    return {
      title: name || COPY.noCompany,
      ...(subtitle && { subtitle }),
      avatar: { src: logoUrl, initials: personInitials(name) || '?' },
      intent: isMention
        ? { kind: 'mention-select', entity: 'company', contactId: globalCompanyId, fullName: name, photoUrl: logoUrl }
        : { kind: 'navigate', to: companyHref(globalCompanyId) },
    }
  },
})
