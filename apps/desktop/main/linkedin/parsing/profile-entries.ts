/*
 * Turns the raw entities of one profile into typed lists of positions, schools, skills and so on.
 * Each list extractor picks its entities by type name, maps their members to a record, and drops
 * those that lack the text that would identify them. Positions are also sorted, which callers rely
 * on to find the current job. Pronouns are the exception: they are read from the profile entity
 * itself.
 */
import { asNumber, asText, firstText, type JsonRecord, member } from './json-values.ts'
import type {
  DateParts,
  DateRange,
  VoyagerCertification,
  VoyagerEducation,
  VoyagerPosition,
  VoyagerVolunteer,
} from './records.ts'
import { typeNameOf } from './urn-map.ts'

// The lists of a profile, from the entities that its section walk kept.

const MAX_PRONOUN_LENGTH = 100
/**
 * Base sensitivity ignores case and accents, so "Acme" and "ACME" tie and the next criterion
 * decides.
 */
const collator = new Intl.Collator('en', { sensitivity: 'base' })

/**
 * The patterns carry no `g` flag. With one, `test` would remember its position between entities
 * and skip some matches.
 */
const ofType = (entities: JsonRecord[], wanted: RegExp, unwanted?: RegExp) =>
  entities.filter(entity => wanted.test(typeNameOf(entity)) && !unwanted?.test(typeNameOf(entity)))
const namesOf = (entities: JsonRecord[]) => entities.map(entity => asText(entity['name'])).filter(Boolean)

/**
 * The year is required: a month alone gives undefined, while a year alone gives a record without
 * the `month` key.
 */
export function parseDatePart(value: unknown): DateParts | undefined {
  const year = asNumber(member(value, 'year'))
  const month = asNumber(member(value, 'month'))
  return year === null ? undefined : { year, ...(month !== null && { month }) }
}

/**
 * One known end is enough for a range. With neither, the result is undefined and not an empty
 * object, so the callers' spreads leave `dateRange` out altogether.
 */
function parseDateRange(entity: JsonRecord): DateRange | undefined {
  const start = parseDatePart(member(entity, 'dateRange', 'start'))
  const end = parseDatePart(member(entity, 'dateRange', 'end'))
  return start || end ? { ...(start && { start }), ...(end && { end }) } : undefined
}

/**
 * `PositionGroup` has to be excluded by name because it also matches the wanted pattern. A
 * position counts as current when it has no end date, which includes one without any dates.
 */
export function extractExperience(entities: JsonRecord[]): VoyagerPosition[] {
  return ofType(entities, /[Pp]osition/, /PositionGroup/)
    .map(entity => {
      const dateRange = parseDateRange(entity)
      const companyUrn = firstText(entity['*company'], entity['companyUrn'])
      return {
        entityUrn: asText(entity['entityUrn']),
        title: asText(entity['title']),
        companyName: asText(entity['companyName']),
        location: firstText(entity['locationName']),
        description: firstText(entity['description']),
        isCurrent: !dateRange?.end,
        ...(companyUrn && { companyUrn }),
        ...(dateRange && { dateRange }),
      }
    })
    .filter(({ title, companyName }) => title || companyName)
    .sort(comparePositions)
}

/**
 * Each criterion decides only when those before it give 0. A missing year or month counts as 0 and
 * so sorts after a known one: of two ended positions, March 2021 comes before plain 2021, and both
 * come before one without a start.
 */
function comparePositions(a: VoyagerPosition, b: VoyagerPosition): number {
  const laterFirst = (part: keyof DateParts) => (b.dateRange?.start?.[part] ?? 0) - (a.dateRange?.start?.[part] ?? 0)
  return (
    Number(b.isCurrent) - Number(a.isCurrent) ||
    laterFirst('year') ||
    laterFirst('month') ||
    collator.compare(a.companyName, b.companyName) ||
    collator.compare(a.title, b.title)
  )
}

export function extractEducation(entities: JsonRecord[]): VoyagerEducation[] {
  return ofType(entities, /[Ee]ducation/)
    .map(entity => {
      const dateRange = parseDateRange(entity)
      return {
        entityUrn: asText(entity['entityUrn']),
        schoolName: asText(entity['schoolName']),
        degree: firstText(entity['degreeName'], entity['degree']),
        fieldOfStudy: firstText(entity['fieldOfStudy']),
        activities: firstText(entity['activitiesAndSocieties']),
        ...(dateRange && { dateRange }),
      }
    })
    .filter(({ schoolName }) => schoolName)
}

/**
 * Categories and endorsements also have "Skill" in their type names, so the second pattern keeps
 * their names out of the list.
 */
export const extractSkills = (entities: JsonRecord[]) =>
  namesOf(ofType(entities, /Skill/, /SkillCategory|SkillEndorsement/))

export const extractLanguages = (entities: JsonRecord[]) => namesOf(ofType(entities, /Language/, /LanguageProficiency/))

export function extractCertifications(entities: JsonRecord[]): VoyagerCertification[] {
  return ofType(entities, /Certification/)
    .map(entity => ({ name: asText(entity['name']), authority: firstText(entity['authority']) }))
    .filter(({ name }) => name)
}

export function extractVolunteer(entities: JsonRecord[]): VoyagerVolunteer[] {
  return ofType(entities, /Volunteer/)
    .map(entity => ({
      role: firstText(entity['role'], entity['title']) ?? '',
      organization: firstText(entity['companyName'], entity['organizationName']) ?? '',
      cause: firstText(entity['cause']),
    }))
    .filter(({ role, organization }) => role || organization)
}

/**
 * A candidate may be a single value or a list, hence `flat`. Spellings that differ only in case
 * count as one, and the first is kept: "She/Her" followed by "she/her" gives just "She/Her". The
 * members read first therefore decide the spelling.
 */
export function extractExplicitPronouns(profile: JsonRecord): string[] {
  const candidates = [
    ...['pronouns', 'pronoun', 'customPronoun'].map(name => profile[name]),
    ...['customPronoun', 'pronoun', 'standardizedPronoun'].map(name => member(profile, 'pronounUnion', name)),
  ]
  const byLowerCase = new Map<string, string>()
  for (const candidate of candidates.flat()) {
    const pronoun = asText(candidate).trim().slice(0, MAX_PRONOUN_LENGTH)
    if (pronoun && !byLowerCase.has(pronoun.toLowerCase())) byLowerCase.set(pronoun.toLowerCase(), pronoun)
  }
  return [...byLowerCase.values()]
}
