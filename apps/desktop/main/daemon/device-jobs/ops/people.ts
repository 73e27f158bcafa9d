/*
 * Shapes people from atomic reads into job results: peopleOf for lists, fullProfileOf for a single
 * profile. Both pass free text through bounded, which turns blank text into null, and cap their
 * nested lists.
 */
import type { DeviceJobOpOf } from '@zenqo/contracts/devices/device-jobs.ts'
import type { DiscoveredPerson, RelationshipSubject } from '@zenqo/contracts/linkedin/atomic-read/people.ts'
import type { HydrateProfileResult } from '@zenqo/contracts/linkedin/atomic-read/profile.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { PROFILE_URN_PREFIX } from '../../../linkedin/parsing/urn-map.ts'

// People as the results of device jobs carry them, within the server's bounds.

const DEGREES = { '1st': 1, '2nd': 2, '3rd': 3 } as const
const MAX_MUTUALS = 10
const MAX_PAST_ROLES = 20
const MAX_SCHOOLS = 10

type ListedPerson = Pick<DiscoveredPerson, 'name' | 'publicId' | 'degree'> &
  Partial<DiscoveredPerson> & { othersCount?: number | null | undefined }

/** Trimmed and cut to so many code points; null when blank. */
export const bounded = (text: string | null | undefined, max = 200) =>
  Array.from(text?.trim() ?? '')
    .slice(0, max)
    .join('') || null

/**
 * Serves reads whose entries have only a name, public id and degree as well as fuller ones. Blank
 * optional details are left out of the entry, while an unknown urn or othersCount is sent as null.
 */
export function peopleOf(read: { data: ListedPerson[]; relationshipSubjects?: RelationshipSubject[] | undefined }) {
  // Joins the two lists by public id, not by position. If an id occurs twice, the last pair wins.
  const urns = new Map(
    read.relationshipSubjects?.map(pair => [pair.candidatePublicId, PROFILE_URN_PREFIX + pair.relationshipSubjectId]),
  )
  return read.data.map(person => {
    const headline = bounded(person.headline, 300)
    const location = bounded(person.location)
    const photoUrl = bounded(person.photoUrl, 2000)
    const mutuals = mutualsOf(person)
    return {
      name: person.name,
      vanity: person.publicId,
      urn: urns.get(person.publicId) ?? null,
      degree: person.degree && DEGREES[person.degree],
      othersCount: person.othersCount ?? null,
      ...(headline && { headline }),
      ...(location && { location }),
      ...(parseUrl(photoUrl)?.protocol === 'https:' && { photoUrl }),
      ...(mutuals.length > 0 && { mutuals }),
    }
  })
}

function mutualsOf({ mutualConnections = [] }: ListedPerson) {
  // An id containing whitespace or a URL delimiter is dropped, but the person's name is kept.
  // Nameless entries are filtered out before the cut, so they do not use up any of the ten places.
  return mutualConnections
    .map(({ name, publicId }) => ({
      name: bounded(name),
      publicId: /[\s/?#]/.test(publicId ?? '') ? null : bounded(publicId),
    }))
    .filter(({ name }) => name !== null)
    .slice(0, MAX_MUTUALS)
}

export function fullProfileOf(profile: HydrateProfileResult, op: DeviceJobOpOf<'profile_full'>) {
  // An empty vanity becomes null, so it can neither serve as the fallback name nor be posted as an
  // empty string.
  const vanity = op.vanity || null
  return {
    name: bounded(profile.fullName) ?? vanity ?? 'LinkedIn member',
    urn: profile.fsdUrn ?? op.urn,
    vanity,
    headline: bounded(profile.headline, 300),
    location: bounded(profile.location),
    bio: bounded(profile.bio, 2000),
    roles: rolesOf(profile),
    education: (profile.education ?? []).slice(0, MAX_SCHOOLS).map(entry => ({
      school: bounded(entry.schoolName),
      degree: [entry.degree, entry.fieldOfStudy].flatMap(part => bounded(part) ?? []).join(', ') || null,
      from: entry.startYear?.toString() ?? null,
      to: entry.endYear?.toString() ?? null,
    })),
  }
}

/** The current role comes first, unless the positions already hold it. */
function rolesOf(profile: HydrateProfileResult) {
  // A current position gets a null end even if the source gives it an end date.
  const positions = (profile.pastExperience ?? []).slice(0, MAX_PAST_ROLES).map(position => ({
    title: bounded(position.title),
    company: bounded(position.companyName),
    from: position.startDate ?? null,
    to: position.isCurrent ? null : (position.endDate ?? null),
  }))
  const title = bounded(profile.currentTitle)
  const company = bounded(profile.currentCompanyName)
  // Title and company must both match after bounding. With 'CTO' at 'Acme' as the current role, a
  // listed 'CTO' at another company does not count, and the current role is added in front.
  const isListed = positions.some(position => position.title === title && position.company === company)
  // The added role comes on top of the cap, so 20 positions can yield 21 entries.
  return (title || company) && !isListed ? [{ title, company, from: null, to: null }, ...positions] : positions
}
