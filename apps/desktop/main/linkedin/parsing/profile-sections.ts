/*
 * Walks from a profile entity through its collections, gathers the entities that belong to it, and
 * judges how completely each section was received. `buildStrictLookup` must index the answer
 * first, since the walk follows every reference through that lookup. The sections share one map of
 * kept entities, while cursors and flags belong to a single section. Any doubt about a section
 * turns its state to "unknown", but what was found is still kept.
 */
import { asText, firstText, type JsonRecord, member } from './json-values.ts'
import type { ProfileSection, SectionCoverage, SectionCursor } from './records.ts'
import { keysOf, resolve, typeNameOf, type UrnMap } from './urn-map.ts'

// A batch answer mixes the entries of many people. Only what a profile's own collections lead to belongs to it.

interface Collection {
  /** The member of the parent that refers to the collection. */
  reference: string
  /**
   * Compared with the end of the type name, after a dot: `Position` accepts a name ending in
   * `.Position` but not one ending in `.PositionGroup`.
   */
  elementType: string
  /** An element says something when one of these members is non-empty. */
  meaningfulBy?: string[]
  /**
   * Walked for each accepted element of this collection, with that element as the parent.
   */
  nested?: Collection
}

/**
 * Experience is the one section with two levels, groups and the positions in them. Groups have no
 * `meaningfulBy`, so a group without any text does not make the section doubtful.
 */
const PROFILE_SECTION_REFS: Record<ProfileSection, Collection> = {
  experience: {
    reference: '*profilePositionGroups',
    elementType: 'PositionGroup',
    nested: {
      reference: '*profilePositionInPositionGroup',
      elementType: 'Position',
      meaningfulBy: ['title', 'companyName'],
    },
  },
  education: { reference: '*profileEducations', elementType: 'Education', meaningfulBy: ['schoolName'] },
  skills: { reference: '*profileSkills', elementType: 'Skill', meaningfulBy: ['name'] },
  languages: { reference: '*profileLanguages', elementType: 'Language', meaningfulBy: ['name'] },
  certifications: { reference: '*profileCertifications', elementType: 'Certification', meaningfulBy: ['name'] },
  volunteer: {
    reference: '*profileVolunteerExperiences',
    elementType: 'VolunteerExperience',
    meaningfulBy: ['role', 'title', 'companyName', 'organizationName'],
  },
}
const DEFAULT_CURSOR_COUNT = 20

/** Reads through the strict lookup, so that entities which contradict each other are left out. */
export function collectProfileSections(
  profile: JsonRecord,
  strictLookup: UrnMap,
): { entities: JsonRecord[]; coverage: Record<ProfileSection, SectionCoverage> } {
  // Keyed by URN and shared by all sections, so an entity reached twice is returned once, in the
  // order of first discovery.
  const kept = new Map<string, JsonRecord>()
  const walk = (section: ProfileSection) => walkSection(section, profile, strictLookup, kept)
  const coverage = {
    experience: walk('experience'),
    education: walk('education'),
    skills: walk('skills'),
    languages: walk('languages'),
    certifications: walk('certifications'),
    volunteer: walk('volunteer'),
  }
  return { entities: [...kept.values()], coverage }
}

/** Leaves out every key under which the answer holds two different entities. */
export function buildStrictLookup(included: JsonRecord[]): UrnMap {
  const lookup = new Map<string, JsonRecord>()
  // Conflicting keys are removed only after the loop. Deleted at once, a key would be free again,
  // and a third entity could take it as if it were unambiguous.
  const ambiguous: string[] = []
  for (const entity of included) {
    for (const key of keysOf(entity)) {
      const first = lookup.get(key) ?? entity
      lookup.set(key, first)
      // The comparison is by serialized text, so equal copies are harmless, but the same members
      // in another order count as a conflict.
      if (first !== entity && JSON.stringify(first) !== JSON.stringify(entity)) ambiguous.push(key)
    }
  }
  for (const key of ambiguous) lookup.delete(key)
  return lookup
}

/**
 * Negative, fractional and non-numeric values become null, which the walk treats as unknown
 * paging.
 */
const asCount = (value: unknown) => (Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : null)

function walkSection(
  section: ProfileSection,
  profile: JsonRecord,
  lookup: UrnMap,
  kept: Map<string, JsonRecord>,
): SectionCoverage {
  // References already followed in this section. A repeated one yields no collection, which marks
  // the section incomplete and also stops a cycle from recursing forever.
  const visited = new Set<string>()
  const cursors: SectionCursor[] = []
  let isIncomplete = false
  let hasEntries = false

  function walk(parent: JsonRecord, shape: Collection): Pick<SectionCoverage, 'received' | 'total'> {
    const reference = asText(parent[shape.reference])
    const collection = visited.has(reference) ? undefined : lookup.get(reference)
    visited.add(reference)
    const elements: unknown[] | undefined = [collection?.['*elements'], collection?.['elements']].find(Array.isArray)
    if (!collection || !elements) {
      isIncomplete = true
      return { received: 0, total: null }
    }

    const paging = (name: string) => asCount(member(collection, 'paging', name))
    const [start, total] = [paging('start'), paging('total')]
    if (start !== 0 || total === null || elements.length > total) isIncomplete = true
    // More elements remain, so the cursor starts after those received: start 0 with 20 elements of
    // 45 gives a cursor at 20. The raw length counts, not the accepted elements, because the
    // position refers to the server's list. A missing or zero page size becomes 20.
    if (start !== null && total !== null && start + elements.length < total) {
      cursors.push({
        section,
        collectionUrn: firstText(collection['entityUrn']) ?? reference,
        parentUrn: asText(parent['entityUrn']),
        start: start + elements.length,
        total,
        count: paging('count') || DEFAULT_CURSOR_COUNT,
      })
    }

    const seen = new Set<string>()
    for (const element of elements.map(entry => resolve(entry, lookup))) {
      const urn = asText(element?.['entityUrn'])
      // An unresolved, repeated or wrongly typed element is skipped. It is missing from `received`
      // too, and the section can no longer be called complete.
      if (!element || !urn || seen.has(urn) || !typeNameOf(element).endsWith(`.${shape.elementType}`)) {
        isIncomplete = true
        continue
      }
      seen.add(urn)
      if (shape.meaningfulBy?.every(name => !asText(element[name]))) isIncomplete = true
      if (!kept.has(urn)) kept.set(urn, element)
      // Only elements of the innermost level count as entries, so groups alone do not make
      // experience "complete".
      if (shape.nested) walk(element, shape.nested)
      else hasEntries = true
    }
    return { received: seen.size, total }
  }

  function state(): SectionCoverage['state'] {
    // Doubt outranks paging: an "unknown" section may still carry cursors.
    if (isIncomplete) return 'unknown'
    if (cursors.length > 0) return 'partial'
    return hasEntries ? 'complete' : 'empty'
  }

  // The walk has to run before `state()`, which reads the flags and cursors that it sets. Totals
  // come from the outermost collection only.
  const root = walk(profile, PROFILE_SECTION_REFS[section])
  return { state: state(), ...root, cursors }
}
