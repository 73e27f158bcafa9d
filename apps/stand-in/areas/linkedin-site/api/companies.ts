/*
 * Answers a company lookup from the sample network in the shape of LinkedIn's company entity. A
 * company is found by its number or its handle, and the closed one gets the same 404 as an unknown
 * one.
 */
import { logoImage } from '../media.ts'
import { apiError, normalized, type VisitRoutes } from '../site.ts'

/** Only younger companies have raised money. */
const FUNDED_SINCE = 2012

export const companyRoutes: VisitRoutes = {
  'GET /voyager/api/organization/companies/:id': ({ parameters: { id }, network, now }) => {
    const company = network.companies.find(({ linkedinId, handle }) => String(linkedinId) === id || handle === id)
    if (!company || company === network.closedCompany) return apiError(404)
    const { name, does, founded, place } = company
    // A company founded in 2015 shows a round of 14 May 2017. One founded in 2011 has no
    // fundingData at all, because spreading false adds nothing.
    const lastFundingRound = { fundingType: 'SERIES_A', announcedOn: { year: founded + 2, month: 5, day: 14 } }
    return normalized({
      $type: 'com.linkedin.voyager.organization.Company',
      entityUrn: `urn:li:fs_normalized_company:${company.linkedinId}`,
      name,
      universalName: company.handle,
      tagline: `${name} ${does}`,
      description: `${name} ${does}. Founded in ${founded} in ${place.city}.`,
      companyPageUrl: `https://${company.domain}`,
      industries: [company.industry],
      headquarter: { country: place.country, city: place.city },
      foundedOn: { year: founded },
      staffCount: company.staff,
      ...(founded >= FUNDED_SINCE && { fundingData: { numFundingRounds: 2, lastFundingRound } }),
      logos: { logo: logoImage(company, now) },
    })
  },
}
