import type { CompanyCatalog } from '@zenqo/contracts/company-detail.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import type { PanelCompany, PanelCompanyPerson } from '@zenqo/contracts/panel/companies.ts'
import { MAX_COMPANY_CONTACTS, useCompanyContacts } from '@zenqo/hooks/records/use-company-contacts.ts'
import { useCompanyRecord } from '@zenqo/hooks/records/use-company-record.ts'
import { type Company, companyIdentity } from '@zenqo/local-db/display/company.ts'
import { type Contact, getPreferredContactEmail } from '@zenqo/local-db/display/contact.ts'
import type { z } from 'zod'
import { useCompanyDetail } from '../use-company-detail.ts'

export type CompanyRailCompany = z.infer<typeof PanelCompany>
export type CompanyRailPerson = z.infer<typeof PanelCompanyPerson>

const NO_CATALOG = {
  description: null,
  linkedinUrl: null,
  linkedinId: null,
  universalName: null,
  hqCity: null,
  hqCountry: null,
  foundedYear: null,
  staffCount: null,
  staffCountRange: null,
  fundingLastAmount: null,
  fundingLastCurrency: null,
  fundingLastDate: null,
  fundingLastType: null,
}

/** Joins the user's own record of a company with the catalog's. Null when there is neither. */
export function projectCompanyRailCompany(
  id: string | null,
  local: Company | null,
  catalog: CompanyCatalog | null,
): CompanyRailCompany | null {
  if (!id || (!local && !catalog)) return null
  return {
    ...(catalog ?? NO_CATALOG),
    ...companyIdentity(id, local, catalog),
    id,
    industry: catalog?.industry ?? local?.industry ?? null,
    website: catalog?.website ?? local?.website ?? null,
    contactCount: local?.contactCount ?? 0,
    isWatchlisted: local?.isWatchlisted ?? false,
  }
}

const toRailPerson = (contact: Contact): CompanyRailPerson => ({
  id: contact.id,
  fullName: contact.fullName || getPreferredContactEmail(contact) || 'Unknown',
  photoUrl: contact.photoUrl,
  currentTitle: contact.currentTitle,
  lastTouchAt: contact.lastTouchAt,
})

export function useCompanyRailData(companyId: string, { loadRichDetail = true } = {}) {
  const id = isUuid(companyId) ? companyId.toLowerCase() : null
  const record = useCompanyRecord(id)
  const contacts = useCompanyContacts(id, MAX_COMPANY_CONTACTS)
  const detail = useCompanyDetail(id, { enabled: loadRichDetail })
  const company = projectCompanyRailCompany(id, record.data, detail.data?.company ?? null)
  // The stored count may be stale, so a list that is known to be whole counts instead.
  const isListWhole = !contacts.isLoading && !contacts.error && contacts.data.length < MAX_COMPANY_CONTACTS
  return {
    company: company && isListWhole ? { ...company, contactCount: contacts.data.length } : company,
    people: contacts.data.map(toRailPerson),
    companyLoading: (!company && (detail.loading || record.isLoading)) || contacts.isLoading,
    companyError: record.error?.message ?? contacts.error?.message ?? detail.error,
    retryCompany() {
      void record.refetch()
      void contacts.refetch()
      detail.retry()
    },
  }
}
