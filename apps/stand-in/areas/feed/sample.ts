import { feedEvents } from '@zenqo/local-db/schema/tables/home/feed-events.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import type { Company } from '../../sample/world/companies.ts'
import { companyFacts } from '../../sample/world/company-facts.ts'
import { asText, DAY_MS, HOUR_MS } from '../../sample/world/moments.ts'
import { logoOf } from '../../sample/world/network-rows.ts'
import type { Owner } from '../../sample/world/owner.ts'
import type { Person } from '../../sample/world/people.ts'
import { createRandom, type Random } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'
import { profileChangeRows } from './profile-changes.ts'
import { specialFeedRows } from './special-events.ts'

const PERSONAL = [
  'headline_change',
  'job_change',
  'promotion',
  'location_change',
  'education_change',
  'bio_change',
] as const

/** What changed in the network in the past month. */
function feedRows(
  seed: string,
  owner: Owner,
  now: number,
  origin: string,
  people: readonly Person[],
  companies: readonly Company[],
): TableRows[] {
  const random = createRandom(`${seed} feed`)
  const changes = Array.from({ length: 60 }, (_, index) =>
    index % 4 === 3
      ? aboutCompany(random, random.pick(companies.slice(1, 60)), origin, now)
      : aboutPerson(random, random.pick(people)),
  )
  const welcome = {
    event_type: 'system_message',
    title: 'Welcome to Zenqo',
    description: 'Here you see what changes for the people you know.',
    event_data: { variant: 'welcome' },
  }
  const events = [...changes, welcome].map((change, index) => {
    const at = asText(now - HOUR_MS - (index / 61) * 28 * DAY_MS)
    return {
      ...change,
      id: random.uuid(),
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      source_id: `sample-${index}`,
      event_data: { ...change.event_data, detectedAt: at, occurrenceId: `sample-${index}` },
      is_read: index > 12,
      is_pinned: index === 5,
      created_at: at,
      updated_at: at,
    }
  })
  return [rowsOf(feedEvents, events), profileChangeRows(events)]
}

function aboutPerson(random: Random, person: Person) {
  const kind = random.pick(PERSONAL)
  const earlier = person.career.roles[1]!
  const school = person.career.schools[0]!
  const { title, details } = {
    headline_change: {
      title: `${person.name} has a new headline`,
      details: { previousValue: `${earlier.title} at ${earlier.companyName}`, newValue: person.career.headline },
    },
    bio_change: {
      title: `${person.name} rewrote the summary`,
      details: { previousValue: `I worked at ${earlier.companyName}.`, newValue: person.career.bio },
    },
    job_change: {
      title: `${person.name} joined ${person.company.name}`,
      details: {
        previousTitle: earlier.title,
        previousCompany: earlier.companyName,
        newTitle: person.career.title,
        newCompany: person.company.name,
        isJobChangeLikely: true,
      },
    },
    promotion: {
      title: `${person.name} is now ${person.career.title}`,
      details: {
        previousTitle: earlier.title,
        previousCompany: person.company.name,
        newTitle: person.career.title,
        newCompany: person.company.name,
        isPromotion: true,
      },
    },
    location_change: {
      title: `${person.name} moved to ${person.place.city}`,
      details: {
        previousLocation: 'London, United Kingdom',
        newLocation: `${person.place.city}, ${person.place.country}`,
      },
    },
    education_change: {
      title: `${person.name} added ${school.schoolName}`,
      details: { newEducation: school.schoolName, addedSchools: [school.schoolName] },
    },
  }[kind]
  return {
    event_type: kind,
    title,
    contact_id: person.id,
    event_data: { ...details, contactName: person.name } as Record<string, unknown>,
  }
}

function aboutCompany(random: Random, company: Company, origin: string, now: number) {
  const common = { company_id: company.id, company_name: company.name, company_logo_url: logoOf(origin, company) }
  const { funding } = companyFacts(company, now)
  if (funding) {
    const { round: fundingRound, amount } = funding
    return {
      ...common,
      event_type: 'company_funding',
      title: `${company.name} closed its ${fundingRound}`,
      event_data: { fundingRound, amount } as Record<string, unknown>,
    }
  }
  const percent = random.integer(6, 30)
  return {
    ...common,
    event_type: 'company_headcount_change',
    title: `${company.name} grew by ${percent} per cent`,
    event_data: {
      direction: 'growth',
      pctChange: percent,
      previousCount: Math.round(company.staff / (1 + percent / 100)),
      newCount: company.staff,
      companyWebsite: `https://${company.domain}`,
    } as Record<string, unknown>,
  }
}

export default defineSample(function* (world) {
  const { seed, owner, now, origin, close, companies } = world
  yield* feedRows(seed, owner, now, origin, close, companies)
  yield* specialFeedRows(world)
})
