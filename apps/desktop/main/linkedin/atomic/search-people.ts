import { buildLinkedInAtomicReadFacetReport } from '@zenqo/contracts/linkedin/atomic-read/facet-report.ts'
import type { DiscoveredPerson, RelationshipSubject } from '@zenqo/contracts/linkedin/atomic-read/people.ts'
import type { SearchPeopleInput } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { SduiReadDeps } from '../sdui/guarded-read.ts'
import { readSduiPeopleSearch } from '../sdui/people-search.ts'
import { type AtomicReadOutcome, counted, failedSduiRead, succeeded } from './outcome.ts'

/** Reads the pages one after another. One failed page fails the whole search. */
export async function searchPeople(input: SearchPeopleInput, deps: SduiReadDeps): Promise<AtomicReadOutcome> {
  const { page: firstPage = 1, pageCount = 1, ...filters } = input
  const report = { operation: 'search_people', facetReport: buildLinkedInAtomicReadFacetReport(input) } as const
  const people = new Map<string, DiscoveredPerson>()
  const subjects = new Map<string, RelationshipSubject>()
  const scopeUrls: string[] = []
  let capped = false

  for (let offset = 0; offset < pageCount; offset++) {
    const read = await readSduiPeopleSearch(deps, { ...filters, page: firstPage + offset })
    if (!read.ok) return { ...failedSduiRead(read.error), resultJson: report }
    const page = read.data
    capped ||= page.capped
    if (page.attestedUrl) scopeUrls.push(page.attestedUrl)
    for (const person of page.people) if (!people.has(person.publicId)) people.set(person.publicId, person)
    for (const subject of page.relationshipSubjects) {
      // The result's contract looks a subject's person up by the lower-cased id.
      const key = subject.candidatePublicId.toLowerCase()
      if (people.has(key) && !subjects.has(key)) subjects.set(key, subject)
    }
  }

  const summary = `Read ${counted(people.size, 'LinkedIn people-search result')} across ${counted(pageCount, 'page')}.`
  const isEveryPageAttested = scopeUrls.length === pageCount
  const result = {
    ...report,
    data: [...people.values()],
    ...(isEveryPageAttested && { scopeUrls }),
    relationshipSubjects: [...subjects.values()],
  }
  return succeeded(summary, result, capped)
}
