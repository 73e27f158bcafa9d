/*
 * Shows a contact's details in full and in compact form.
 */
import { ContactIdentityDetails } from '../../../src/people/contact-identity-details.tsx'
import { Row } from '../../layout.tsx'

/**
 * The long title shows how the details cope with more text than a narrow column such as w-52 holds
 * on one line.
 */
const ADA = {
  fullName: 'Ada Lovelace',
  currentTitle: 'Head of Analytical Engines, Programmes and everything that weaves algebraical patterns',
  currentCompanyName: 'Babbage & Co',
  currentCompanyGid: '1',
  locationCity: 'London',
  locationCountry: 'United Kingdom',
}

export const Whole = () => <ContactIdentityDetails contact={ADA} onShowCompany={() => {}} />

/**
 * The second contact has a headline but no title, company or place.
 */
export const Compact = () => (
  <Row>
    <ContactIdentityDetails contact={ADA} compact heading="p" className="w-52" />
    <ContactIdentityDetails contact={{ fullName: 'Grace Hopper', headline: 'Rear admiral' }} compact heading="p" />
  </Row>
)
