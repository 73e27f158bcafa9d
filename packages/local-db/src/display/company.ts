import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import type { Row } from '../engine/engine.ts'
import { bool, labels, num, str, ts } from './read-fields.ts'

export type Company = ReturnType<typeof companyDisplay>

export const companyDisplay = (row: Row) =>
  decodeIdentityText({
    globalCompanyId: String(row['global_company_id']),
    userCompanyId: String(row['id']),
    companyName: str(row, 'company_name') ?? '',
    logoUrl: str(row, 'logo_url'),
    industry: str(row, 'industry'),
    website: str(row, 'website'),
    contactCount: num(row, 'contact_count') ?? 0,
    alumniCount: num(row, 'alumni_count') ?? 0,
    isWatchlisted: bool(row, 'is_watchlisted'),
    tags: labels(row, 'tags'),
    lastSignalAt: ts(row, 'last_signal_at'),
    createdAt: ts(row, 'created_at'),
  })

/** What the server's catalog says of a company. */
export interface CatalogCompany {
  id: string
  name: string | null
  logoUrl: string | null
}

const UNNAMED_COMPANY = 'Company'

/** How a company is shown: as the user's own record has it, or else as the catalog does. Records of others don't count. */
export function companyIdentity(companyId: string, display?: Company | null, catalog?: CatalogCompany | null) {
  const own = display?.globalCompanyId === companyId ? display : null
  const known = catalog?.id === companyId ? catalog : null
  return {
    name: own?.companyName.trim() || known?.name?.trim() || UNNAMED_COMPANY,
    logoUrl: own?.logoUrl ?? known?.logoUrl ?? null,
  }
}
