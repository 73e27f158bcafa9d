import type { Transaction } from '@electric-sql/pglite'
import {
  COMPANY_ENRICHMENT_CLAIM_LOST_CODE,
  type CompanyEnrichmentResult,
  type CompanyQueueItem,
} from '@zenqo/contracts/linkedin/company-enrichment.ts'
import {
  type CompanyHashFacts,
  companyHashFacts,
  computeCompanyHashForValue,
} from '@zenqo/contracts/linkedin/company-hash.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { HttpError } from '../../http/responses.ts'

/** A company is due once a device has read somebody who works there, until it has been read itself. */
const IS_DUE = `enriched_at IS NULL AND enrichment_retry_after IS NULL AND id IN (
  SELECT current_company_gid FROM global_profiles WHERE enrichment_source = 'device'
)`
const FACTS = `name, coalesce(industry, '') AS industry, coalesce(hq_country, '') AS "hqCountry",
  coalesce(funding_last_date::text, '') AS "fundingLastDate", staff_count AS "staffCount"`

export async function areCompaniesDue(transaction: Transaction) {
  return (await transaction.query(`SELECT FROM global_companies WHERE ${IS_DUE} LIMIT 1`)).rows.length > 0
}

export async function claimCompany(
  transaction: Transaction,
  deviceId: string,
  hashValue: string | undefined,
): Promise<CompanyQueueItem | null> {
  const { rows } = await transaction.query<Omit<CompanyQueueItem, 'hashBaseline'> & CompanyHashFacts>(
    `UPDATE global_companies company SET enrichment_locked_by = $1, enrichment_locked_at = now()
     WHERE id = (SELECT id FROM global_companies WHERE ${IS_DUE} ORDER BY linkedin_id LIMIT 1)
     RETURNING linkedin_id AS "linkedinId", logo_url AS "currentLogoUrl", ${FACTS},
       (SELECT count(*)::int FROM contacts WHERE current_company_gid = company.id) AS "contactCount"`,
    [deviceId],
  )
  if (!rows[0]) return null
  const { linkedinId, currentLogoUrl, contactCount, ...hashBaseline } = rows[0]
  const payloadHash = await computeCompanyHashForValue(hashBaseline, hashValue)
  return { linkedinId, name: hashBaseline.name, contactCount, payloadHash, hashBaseline, currentLogoUrl }
}

export async function saveCompany(transaction: Transaction, deviceId: string, result: CompanyEnrichmentResult) {
  const { rows } = await transaction.query<CompanyHashFacts & { id: string }>(
    `UPDATE global_companies SET enrichment_locked_by = NULL, enrichment_locked_at = NULL,
       enriched_at = CASE WHEN NOT $3 THEN now() END, enrichment_retry_after = CASE WHEN $3 THEN now() END
     WHERE linkedin_id = $1 AND enrichment_locked_by = $2 RETURNING id, ${FACTS}`,
    [result.linkedinId, deviceId, result.type === 'failed'],
  )
  const [stored] = rows
  if (!stored) {
    throw new HttpError(409, { code: COMPANY_ENRICHMENT_CLAIM_LOST_CODE, message: 'The claim is no longer held.' })
  }
  if (result.type === 'logoOnly') {
    await transaction.query(`UPDATE global_companies SET logo_url = $2 WHERE id = $1`, [stored.id, result.logoUrl])
  } else if (result.type === 'enriched') {
    const { name, industry, hqCountry, fundingLastDate, staffCount } = companyHashFacts(result.rawData, stored)
    await transaction.query(
      `UPDATE global_companies SET name = $2, industry = $3, hq_country = $4, funding_last_date = $5, staff_count = $6,
         raw_voyager_data = $7
       WHERE id = $1`,
      [stored.id, name, industry, hqCountry, fundingLastDate || null, staffCount, result.rawData],
    )
  }
  await transaction.query(
    `UPDATE user_companies kept
     SET company_name = company.name, industry = company.industry, logo_url = company.logo_url, updated_at = clock_timestamp()
     FROM global_companies company WHERE company.id = $1 AND kept.global_company_id = $1`,
    [stored.id],
  )
}

/** After people have come, or have changed jobs. */
export async function recountCompanies(transaction: Transaction, { userId }: AccountScope) {
  await transaction.query(
    `UPDATE user_companies kept SET contact_count = counted.people, updated_at = clock_timestamp()
     FROM (
       SELECT company.id, count(contact.id) AS people
       FROM user_companies company LEFT JOIN contacts contact
         ON contact.current_company_gid = company.global_company_id AND contact.user_id = $1 AND NOT contact.is_self
       WHERE company.user_id = $1 GROUP BY company.id
     ) counted
     WHERE kept.id = counted.id AND kept.contact_count <> counted.people`,
    [userId],
  )
}
