import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { positionLabel } from '@zenqo/local-db/feed/linkedin-change.ts'
import {
  type ChangeDescription,
  describeEducation,
  describeFunding,
  describeHeadcount,
  describeHeadline,
  describeJobChange,
  describeLocation,
  describePromotion,
} from '../signal-describers.ts'

const ARROW = '→'

export type SignalItem = Exclude<FeedItem, { type: 'system_message' }>

/** A bio change has neither: its row shows the bio itself. */
interface Content {
  diff?: ChangeDescription | undefined
  line?: string | undefined
}

export const isCompanySignal = ({ type }: FeedItem): boolean =>
  type === 'company_funding' || type === 'company_headcount_change'

/** What a row says. An unchanged value is shown once. */
export function present(item: SignalItem): Content & { kind: SignalItem['type']; name: string } {
  const { diff, line } = describe(item)
  const isUnchanged = diff?.previous?.trim() === diff?.current.trim()
  return {
    // An ended role is no "New role".
    kind: item.type === 'job_change' && item.changeKind === 'role_ended' ? 'role_change' : item.type,
    name: isCompanySignal(item) ? (item.companyName ?? 'Company') : (item.contactName ?? ''),
    diff: diff && isUnchanged ? { ...diff, previous: null } : diff,
    line,
  }
}

function describe(item: SignalItem): Content {
  switch (item.type) {
    case 'job_change': {
      const diff = describeJobChange(item)
      if (item.changeKind === 'role_added') return { line: `Added a role · ${diff.current}` }
      return item.changeKind === 'role_ended' ? { line: `Ended a role · ${diff.previous ?? ''}` } : { diff }
    }
    case 'promotion':
    case 'role_change':
      return { diff: describePromotion(item) }
    case 'headline_change':
      return { diff: describeHeadline(item) }
    case 'bio_change':
      return {}
    case 'location_change':
      return { diff: describeLocation(item) }
    case 'education_change': {
      const schools = item.addedSchools.map(({ schoolName, degree, fieldOfStudy }) =>
        [schoolName, degree, fieldOfStudy].filter(Boolean).join(' · '),
      )
      return { line: describeEducation({ newEducation: item.newEducation, schools }) }
    }
    case 'company_funding':
      return { line: describeFunding({ round: item.fundingRound, amount: item.amount }) }
    case 'company_headcount_change':
      return { line: describeHeadcount(item) }
  }
}

/** The preview that a snooze of this item carries. */
export function describeFeedItemForSnooze(item: SignalItem): string {
  switch (item.type) {
    case 'job_change': {
      const position = positionLabel(item.newTitle, item.newCompany)
      if (item.changeKind === 'role_added') return `Added a role · ${position || 'New role'}`
      if (item.changeKind === 'transition') return position || 'Job change'
      return `Ended a role · ${positionLabel(item.previousTitle, item.previousCompany) || 'Role'}`
    }
    case 'promotion':
      return `Promoted to ${item.newTitle}`
    case 'role_change':
      return item.previousTitle ? `${item.previousTitle} ${ARROW} ${item.newTitle}` : `Now ${item.newTitle}`
    case 'headline_change':
      return item.currentHeadline || 'Headline update'
    case 'bio_change':
      return 'Bio update'
    case 'location_change':
      return item.newLocation ? `Moved to ${item.newLocation}` : 'Location change'
    case 'education_change':
      return 'Education update'
    case 'company_funding':
      return item.amount ? `${item.fundingRound} ${ARROW} ${item.amount}` : item.fundingRound
    case 'company_headcount_change':
      return `Headcount ${item.changeDirection === 'growth' ? '↑' : '↓'} ${item.previousCount} ${ARROW} ${item.newCount}`
  }
}
