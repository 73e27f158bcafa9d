import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { resolveContactLinkedinUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import { NETWORK_PEOPLE } from '@zenqo/hooks/records/people-lists.ts'
import { contactCompanyIdentity } from '@zenqo/local-db/display/contact.ts'
import { parseList, str, ts } from '@zenqo/local-db/display/read-fields.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { columnsOf, sql } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import type { Directory } from './use-directory-window.ts'

const CONTACT_LIST_COLUMNS = columnsOf(
  contacts,
  [
    'id',
    'user_id',
    'workspace_id',
    'full_name',
    'primary_email',
    'work_email',
    'personal_email',
    'photo_url',
    'relationship_type',
    'last_touch_at',
    'current_title',
    'current_company_name',
    'current_company_gid',
    'headline',
    'location_city',
    'location_country',
    'location_name',
    'linkedin_url',
    'linkedin_public_id',
    'computed_groups',
    'next_followup_date',
    'last_inbound_at',
    'last_outbound_at',
    'last_touch_channel',
  ],
  'c',
)
const ORDER = sql`ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name, c.id`

export type DirectoryContact = ReturnType<typeof toContact>

const toContact = (row: Row) =>
  decodeIdentityText({
    id: String(row['id']),
    fullName: str(row, 'full_name') ?? '',
    primaryEmail: str(row, 'primary_email'),
    workEmail: str(row, 'work_email'),
    personalEmail: str(row, 'personal_email'),
    photoUrl: str(row, 'photo_url'),
    relationshipType: str(row, 'relationship_type') ?? 'lead',
    lastTouchAt: ts(row, 'last_touch_at'),
    currentTitle: str(row, 'current_title'),
    ...contactCompanyIdentity(row),
    headline: str(row, 'headline'),
    locationCity: str(row, 'location_city'),
    locationCountry: str(row, 'location_country'),
    locationName: str(row, 'location_name'),
    linkedinUrl: resolveContactLinkedinUrl(str(row, 'linkedin_url'), str(row, 'linkedin_public_id')),
    computedGroups: parseGroups(row['computed_groups']),
    lastInboundAt: ts(row, 'last_inbound_at'),
    lastOutboundAt: ts(row, 'last_outbound_at'),
    lastTouchChannel: str(row, 'last_touch_channel'),
    nextFollowupDate: ts(row, 'next_followup_date'),
  })

const parseGroups = (value: unknown) => parseList(value).filter(group => typeof group === 'string')

export const CONTACT_DIRECTORY: Directory<DirectoryContact> = {
  table: 'contacts',
  toItem: toContact,
  query: {
    from: NETWORK_PEOPLE.from,
    // The window is cut first, so that only its rows are joined.
    rows: (from, page) => sql`
      WITH listed AS MATERIALIZED (SELECT ${CONTACT_LIST_COLUMNS} ${from} ${ORDER} ${page})
      SELECT c.*, uc.logo_url AS current_company_logo_url, uc.company_name AS current_company_record_name
      FROM listed AS c
      LEFT JOIN user_companies AS uc
        ON uc.global_company_id = c.current_company_gid AND uc.user_id = c.user_id AND uc.workspace_id = c.workspace_id
      ${ORDER}`,
  },
}
