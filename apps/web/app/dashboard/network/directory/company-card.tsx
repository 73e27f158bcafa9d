/*
 * Renders a company of the directory as a card with two destinations inside the dashboard: the
 * card opens the company's page, while the people button and the hover action open its contacts
 * tab. A website, if there is one, opens in a new tab. Everything shown comes from the company
 * object that is passed in, and the local router does the navigating.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { PersonAvatarStack } from '@zenqo/ui/people/person-avatar-stack.tsx'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { memo } from 'react'
import { companyHref } from '../../navigation/addresses.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { companyWebsite } from '../../people/company-website.ts'
import type { DirectoryCompany } from '../../people/use-directory-lists.ts'
import { CardActions } from './card-actions.tsx'
import { Card, CardFooter, CardLink } from './card.tsx'

const PeopleGlyph = SEMANTIC_ICONS['status.people']
const WebsiteGlyph = SEMANTIC_ICONS['action.website']

/**
 * memo compares the company by identity, so passing the same object again skips the rendering. A
 * new value from the local router's context still renders the card.
 */
export const CompanyCard = memo(({ company }: { company: DirectoryCompany }) => {
  const { push } = useLocalRouter()
  const { globalCompanyId, industry, contactCount, people } = company
  // An empty name gets the fallback too. The avatar's seed below stays the company's own name.
  const name = company.name || 'Unknown company'
  // One gives "1 contact", while 0 and 2 give "0 contacts" and "2 contacts". The label follows
  // contactCount and not the length of people, which only decides between avatars and the icon.
  const peopleLabel = `${contactCount} ${contactCount === 1 ? 'contact' : 'contacts'}`
  const website = companyWebsite(company.website)
  const openPeople = () => push(companyHref(globalCompanyId, { tab: 'contacts' }))
  return (
    <Card name={name} href={companyHref(globalCompanyId)}>
      <div className="flex items-start justify-between gap-4">
        <div className="flex min-w-0 flex-col gap-1.5">
          <h3 className="type-title-3 truncate">{name}</h3>
          {industry && <p className="type-secondary truncate text-ink-2">{industry}</p>}
          <UpdateLine company={company} />
        </div>
        <CompanyAvatar size="2xl" seed={company.name} src={company.logoUrl} alt={name} />
      </div>
      <div className="pb-1">
        <CardFooter>
          <button
            type="button"
            aria-label={`People at ${name}: ${peopleLabel}`}
            className={`flex min-w-0 cursor-pointer items-center gap-2.5 rounded-md hover:text-ink-1 ${focusRing}`}
            onClick={openPeople}
          >
            {people.length > 0 ? (
              <PersonAvatarStack people={people} label={peopleLabel} slot="fit" />
            ) : (
              <PeopleGlyph aria-hidden="true" size={16} />
            )}
            <span className="truncate">{peopleLabel}</span>
          </button>
          <CardActions>
            <HoverActionButton aria-label={`People at ${name}`} title="People" onClick={openPeople}>
              <PeopleGlyph />
            </HoverActionButton>
            {website && (
              <CardLink href={website} label={`Open ${name} website`} title="Website">
                <WebsiteGlyph />
              </CardLink>
            )}
          </CardActions>
        </CardFooter>
      </div>
    </Card>
  )
})

/**
 * The latest update takes precedence: with a signal and 3 alumni only the update shows, and
 * without a signal the line reads "3 alumni".
 */
function UpdateLine({ company: { lastSignalAt, alumniCount } }: { company: DirectoryCompany }) {
  // With neither there is no paragraph at all, as an empty one would still take up a gap in the
  // column.
  if (!lastSignalAt && alumniCount === 0) return null
  return (
    <p className="type-caption truncate text-ink-3">
      {lastSignalAt ? (
        <>
          Latest update · <Time iso={lastSignalAt} mode="relativeLong" />
        </>
      ) : (
        `${alumniCount} alumni`
      )}
    </p>
  )
}
