/*
 * Turns a member of the network into the flat list of entities that a profile response carries.
 * Entities point at one another by URN, under keys that begin with `*`. The short form is a
 * profile with its place and company. The full form starts from that list, appends a collection
 * and its elements for each section, and puts the profile with the collections' URNs in front. A
 * list joined from several members can repeat a place or a company, so entities are merged by URN.
 */
import type { Company } from '../../../sample/world/companies.ts'
import { createRandom } from '../../../sample/world/random.ts'
import { portraitImage } from '../media.ts'
import { locationOf, type Member, numberOf } from '../network.ts'

/**
 * The URN is the one key that is certain to be there, and it is what `distinctEntities` compares.
 * For a URN that occurs twice, the later entity's content wins at the earlier one's position.
 */
export type Entity = { entityUrn: string } & Record<string, unknown>

const PROFILE_TYPES = 'com.linkedin.voyager.dash.identity.profile'
/** A profile holds no more of a section; its paging says how many there are. */
const SECTION_PAGE_SIZE = 20
/**
 * With 24 entries this list is longer than a section page by itself, so a profile that gets it has
 * its skills cut, however few the career brings.
 */
const MANY_SKILLS = Array.from({ length: 24 }, (_, index) => `Port regulation, part ${index + 1}`)

const companyUrnOf = (company: Company) => `urn:li:fsd_company:${company.linkedinId}`
/**
 * The number is drawn from the "city, country" text, so members in one place share a URN. The
 * search's `geoUrn` facet compares the same number.
 */
const geoUrnOf = (member: Member) => `urn:li:fsd_geo:${numberOf(locationOf(member))}`

/** What a list shows of a member, followed by the entities that it refers to. */
export function summaryEntities(member: Member, now: number): [profile: Entity, ...others: Entity[]] {
  // The profile has to stay first: the return type promises it, and `fullProfileEntities` takes it
  // off the front to add the sections.
  return [
    {
      $type: `${PROFILE_TYPES}.Profile`,
      entityUrn: member.urn,
      publicIdentifier: member.handle,
      firstName: member.firstName,
      lastName: member.lastName,
      headline: member.career.headline,
      profilePicture: { displayImageReference: { vectorImage: portraitImage(member, now) } },
      geoLocation: { '*geo': geoUrnOf(member) },
      '*company': companyUrnOf(member.company),
    },
    {
      $type: 'com.linkedin.voyager.dash.common.Geo',
      entityUrn: geoUrnOf(member),
      defaultLocalizedName: locationOf(member),
      defaultLocalizedNameWithoutCountryName: member.place.city,
    },
    {
      $type: 'com.linkedin.voyager.dash.organization.Company',
      entityUrn: companyUrnOf(member.company),
      name: member.company.name,
    },
  ]
}

/** A profile with its six sections. */
export function fullProfileEntities(member: Member, companies: readonly Company[], now: number): Entity[] {
  const { career } = member
  // The four chances below draw from this one generator in turn, so adding or moving a draw can
  // change the later ones for existing members.
  const random = createRandom(`${member.memberId} profile`)
  const [profile, ...entities] = summaryEntities(member, now)

  /** Adds a collection with its first page of elements, and returns its URN. */
  function collection(type: string, items: readonly object[], key = ''): string {
    // The index restarts at 0 in each collection. Positions therefore need `key`: the second
    // role's only position becomes `(<memberId>,1-0)`, where without the key each role's position
    // would end in `0)`.
    const elements = items.slice(0, SECTION_PAGE_SIZE).map((item, index) => ({
      $type: `${PROFILE_TYPES}.${type}`,
      entityUrn: `urn:li:fsd_profile${type}:(${member.memberId},${key}${index})`,
      ...item,
    }))
    const entityUrn = `urn:li:collectionResponse:${member.memberId}-${type}${key}`
    // `total` counts the items before the cut: 27 skills give 20 elements and a total of 27. An
    // empty section still gets its collection, with a total of 0.
    entities.push(...elements, {
      $type: 'com.linkedin.restli.common.CollectionResponse',
      entityUrn,
      '*elements': elements.map(element => element.entityUrn),
      paging: { start: 0, count: SECTION_PAGE_SIZE, total: items.length },
    })
    return entityUrn
  }

  // Each role becomes a group of its own, which refers to a collection with a single position.
  // Those inner collections are pushed while this map runs, ahead of the collection of groups.
  const positionGroups = career.roles.map(({ title, companyName, description, startDate, endDate }, index) => {
    // Companies are matched by exact name. A role at a company outside the list keeps its name and
    // has an undefined `companyUrn`.
    const company = companies.find(({ name }) => name === companyName)
    const position = {
      title,
      companyName,
      description,
      companyUrn: company && companyUrnOf(company),
      locationName: locationOf(member),
      dateRange: { start: dateOf(startDate), end: endDate && dateOf(endDate) },
    }
    return { companyName, '*profilePositionInPositionGroup': collection('Position', [position], `${index}-`) }
  })
  const educations = career.schools.map(({ schoolName, degree, fieldOfStudy, startYear, endYear }) => ({
    schoolName,
    degreeName: degree,
    fieldOfStudy,
    dateRange: { start: { year: startYear }, end: { year: endYear } },
  }))
  // A career with 3 skills would then have 27, of which the first 20 are sent.
  const skills = random.chance(0.05) ? [...career.skills, ...MANY_SKILLS] : career.skills
  const certifications = random.chance(0.3) ? [{ name: 'Project Leadership', authority: 'Harbour Institute' }] : []
  const volunteering = random.chance(0.2) ? [{ role: 'Mentor', companyName: 'Open Docks', cause: 'EDUCATION' }] : []
  // Each `collection` call also pushes onto `entities`, so this object must be complete before the
  // return spreads that array.
  const sections = {
    '*profilePositionGroups': collection('PositionGroup', positionGroups),
    '*profileEducations': collection('Education', educations),
    '*profileSkills': collection('Skill', named(skills)),
    '*profileLanguages': collection('Language', named(career.languages)),
    '*profileCertifications': collection('Certification', certifications),
    '*profileVolunteerExperiences': collection('VolunteerExperience', volunteering),
  }
  const pronounUnion = random.chance(0.15) ? { customPronoun: 'they/them' } : null
  return [{ ...profile, summary: career.bio, pronounUnion, ...sections }, ...entities]
}

/** Several members can share a place or a company, which a response lists once. */
export const distinctEntities = (entities: readonly Entity[]) => [
  ...new Map(entities.map(entity => [entity.entityUrn, entity])).values(),
]

const named = (names: readonly string[]) => names.map(name => ({ name }))

/**
 * "2021-03" becomes year 2021 and month 3; months count from 1.
 */
function dateOf(yearMonth: string) {
  const [year, month] = yearMonth.split('-').map(Number)
  return { year, month }
}
