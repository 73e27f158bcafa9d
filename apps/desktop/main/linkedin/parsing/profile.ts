/*
 * Reads one person's full profile from an answer that may hold many. `indexProfileAnswer` comes
 * first and its result can serve any number of lookups, by vanity name or by URN. Both lookups go
 * through `parseOnlyProfile`, which insists on a single match, and then `parseOwnedProfile`
 * assembles the record from the profile entity, its collected sections and the entities it refers
 * to.
 */
import { decodeLeniently } from '@zenqo/contracts/mail/content-id.ts'
import { asText, firstText, type JsonRecord, member } from './json-values.ts'
import { extractPhotoUrl } from './photos.ts'
import {
  extractCertifications,
  extractEducation,
  extractExperience,
  extractExplicitPronouns,
  extractLanguages,
  extractSkills,
  extractVolunteer,
} from './profile-entries.ts'
import { buildStrictLookup, collectProfileSections } from './profile-sections.ts'
import { profileUrlOf, type VoyagerProfile } from './records.ts'
import { buildUrnMap, includedOf, resolve, typeNameOf, type UrnMap } from './urn-map.ts'

/** The entities of an answer, indexed once for all the profiles that are read from it. */
interface ProfileAnswer {
  included: JsonRecord[]
  /**
   * Here the last entity under a key wins. It serves the photo and the location, where a conflict
   * is tolerated.
   */
  map: UrnMap
  /**
   * Here conflicting keys are absent. It serves the sections, so that disputed entries are not
   * credited to a person.
   */
  strictLookup: UrnMap
}

export function indexProfileAnswer(response: unknown): ProfileAnswer {
  const included = includedOf(response)
  return { included, map: buildUrnMap(included), strictLookup: buildStrictLookup(included) }
}

/** LinkedIn tells no upper from lower case in a vanity name, and a copied address has it percent-encoded. */
const vanityNameOf = (text: unknown) => decodeLeniently(asText(text)).normalize().toLowerCase()

/** Null unless the answer holds exactly one profile with this vanity name, however it is spelt. */
export function parseProfileResponse(answer: ProfileAnswer, publicIdentifier: string) {
  // Both sides of the comparison pass through the same conversion. `normalize` makes an accent
  // typed as a separate mark equal to the single composed letter.
  const vanityName = vanityNameOf(publicIdentifier)
  // A profile can lack its name.
  if (!vanityName) return null
  return parseOnlyProfile(answer, profile => vanityNameOf(profile['publicIdentifier']) === vanityName)
}

/** Null unless the answer holds exactly one profile with this URN. */
export const parseProfileResponseByUrn = (answer: ProfileAnswer, urn: string) =>
  parseOnlyProfile(answer, profile => profile['entityUrn'] === urn)

/**
 * The type test is a substring match, which also lets through names that go on after "Profile", so
 * `isWanted` does the real narrowing. Two matching entities give null even when they are
 * identical, since the rest destructuring only counts them.
 */
function parseOnlyProfile(answer: ProfileAnswer, isWanted: (profile: JsonRecord) => boolean): VoyagerProfile | null {
  const [profile, ...others] = answer.included.filter(
    entity => typeNameOf(entity).includes('profile.Profile') && isWanted(entity),
  )
  return profile && others.length === 0 ? parseOwnedProfile(answer, profile) : null
}

function parseOwnedProfile({ map, strictLookup }: ProfileAnswer, profile: JsonRecord): VoyagerProfile {
  // The list extractors below see only these entities and not the whole answer, which would mix in
  // other people's entries.
  const { entities, coverage } = collectProfileSections(profile, strictLookup)
  const publicIdentifier = asText(profile['publicIdentifier'])
  const experience = extractExperience(entities)
  // Current positions are sorted to the front, so looking at the first is enough. If it has ended,
  // all have, and the current title, company and company URN stay null.
  const current = experience[0]?.isCurrent ? experience[0] : undefined
  const geo = resolve(member(profile, 'geoLocation', '*geo'), map)
  const pronouns = extractExplicitPronouns(profile)
  return {
    publicIdentifier,
    firstName: asText(profile['firstName']),
    lastName: asText(profile['lastName']),
    headline: typeof profile['headline'] === 'string' ? profile['headline'] : null,
    photoUrl: extractPhotoUrl(profile, map),
    linkedinUrl: profileUrlOf(publicIdentifier),
    currentTitle: current?.title || null,
    currentCompany: current?.companyName || null,
    currentCompanyUrn: current?.companyUrn ?? null,
    locationName: firstText(
      geo?.['defaultLocalizedName'],
      profile['locationName'],
      profile['geoLocationName'],
      geo?.['defaultLocalizedNameWithoutCountryName'],
    ),
    connectionDegree: null,
    entityUrn: firstText(profile['entityUrn']),
    summary: firstText(profile['summary']),
    ...(pronouns.length > 0 && { pronouns }),
    experience,
    education: extractEducation(entities),
    skills: extractSkills(entities),
    languages: extractLanguages(entities),
    certifications: extractCertifications(entities),
    volunteer: extractVolunteer(entities),
    sectionCoverage: coverage,
  }
}
