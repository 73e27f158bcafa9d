/*
 * Answers with everything the page of one company needs, in one response. Two queries in the same
 * `database.read` call fetch the company and its changes, and `insightsOf` and `pressOf` derive
 * the rest from those rows.
 */
import type { CompanyCatalog, CompanyDetailResponse, CompanySignal } from '@zenqo/contracts/company-detail.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { HttpError } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { insightsOf, pressOf } from './insights.ts'

/**
 * The casts settle what the helpers receive: `insightsOf` divides the amount as a number, and
 * `pressOf` parses the date from text.
 */
const COMPANY_SQL = `
  SELECT id, name, logo_url AS "logoUrl", description, website, industry, linkedin_url AS "linkedinUrl",
    linkedin_id AS "linkedinId", universal_name AS "universalName", hq_city AS "hqCity", hq_country AS "hqCountry",
    founded_year AS "foundedYear", staff_count AS "staffCount", staff_count_range AS "staffCountRange",
    funding_last_amount::float8 AS "fundingLastAmount", funding_last_currency AS "fundingLastCurrency",
    funding_last_date::text AS "fundingLastDate", funding_last_type AS "fundingLastType",
    funding_last_investors AS "fundingLastInvestors", funding_total_rounds AS "fundingTotalRounds",
    crunchbase_url AS "crunchbaseUrl", company_type AS "companyType", company_type_display AS "companyTypeDisplay",
    stock_ticker AS "stockTicker", specialities
  FROM global_companies WHERE id = $1`

/**
 * The order matters, as `insightsOf` reverses it to get the oldest headcount first. The id settles
 * ties. The time is written in UTC, so its first ten characters are the UTC date.
 */
const SIGNALS_SQL = `
  SELECT id, change_type AS "changeType", old_value AS "oldValue", new_value AS "newValue", metadata,
    to_char(detected_at AT TIME ZONE 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS"Z"') AS "detectedAt"
  FROM company_changes WHERE company_id = $1 ORDER BY detected_at DESC, id`

/** The shared catalog of companies, which isn't replicated. */
export default defineArea(({ signedIn, database }) => ({
  'GET /api/companies/:id': signedIn(({ parameters: { id }, account: { userId, workspaceId } }) =>
    database.read(async reader => {
      // A malformed id never reaches the query. `company` is then false and gets the same 404 as
      // an unknown one.
      const company = isUuid(id) && (await reader.query<CompanyCatalog>(COMPANY_SQL, [id])).rows[0]
      if (!company) throw new HttpError(404, { error: 'not_found' })
      const { rows: signals } = await reader.query<CompanySignal>(SIGNALS_SQL, [id])
      const insights = insightsOf(company, signals)
      return Response.json({
        scope: { userId, workspaceId },
        signalsTab: insights !== null,
        data: { company, signals, press: pressOf(company), insights },
      } satisfies CompanyDetailResponse)
    }),
  ),
}))
