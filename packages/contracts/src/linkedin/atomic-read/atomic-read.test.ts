import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { buildLinkedInAtomicReadFacetReport } from './facet-report.ts'
import { hashLinkedInAtomicReadProviderRequest } from './request-hash.ts'
import { linkedinAtomicReadEnvelopeSchema } from './requests.ts'
import { linkedinAtomicReadSuccessResultSchema } from './results.ts'

const profileRead = (index: number, publicId: string) => ({ index, operation: 'get_profile', publicId })

test.each([
  ['search_people', { keywords: '  ', geoUrns: ['1'] }, 'keywords'],
  ['search_people', { keywords: '', title: 'CTO', page: 11 }, undefined],
  ['search_people', { keywords: '', connectionOf: 'ACoAAx', network: ['S', 'O'] }, 'network'],
  ['search_people', { keywords: 'a', title: 'a "b"' }, 'title'],
  ['search_people', { keywords: 'a', schools: ['012'] }, 'schools.0'],
  ['find_relationship_candidates', { relationshipSubjectId: 'ACoAAx', page: 21 }, 'page'],
  ['collect_candidate_evidence', { reads: [profileRead(0, 'a'), profileRead(2, 'b')] }, 'reads.1.index'],
  ['collect_candidate_evidence', { reads: [profileRead(0, 'a'), profileRead(1, 'A')] }, 'reads.1'],
])('%s with %j is refused at %s', (operation, input, path) => {
  const { error } = linkedinAtomicReadEnvelopeSchema.safeParse({ operation, input })
  expect(error?.issues[0]?.path.slice(1).join('.')).toBe(path)
})

test.each([
  [{ ada: 'ACoAAa', bob: 'ACoAAb' }, true],
  [{ ada: 'ACoAAa', bob: 'ACoAAA' }, false],
  [{ eve: 'ACoAAa' }, false],
])('a search result with the subjects %j is valid: %s', (subjects, isValid) => {
  const result = {
    operation: 'search_people',
    data: ['ada', 'bob'].map(publicId => ({ name: publicId, publicId, degree: null, mutualConnections: [] })),
    facetReport: buildLinkedInAtomicReadFacetReport({ keywords: 'a' }),
    relationshipSubjects: Object.entries(subjects).map(([candidatePublicId, relationshipSubjectId]) => ({
      candidatePublicId,
      relationshipSubjectId,
    })),
  }
  expect(linkedinAtomicReadSuccessResultSchema.safeParse(result).success).toBe(isValid)
})

test.each([
  { keywords: 'é', schools: ['9', '10'] },
  { keywords: ' é ', schools: ['10', '9', '10'], network: ['O', 'S'], page: 1, pageCount: 1 },
])('the search %j hashes as its canonical form', async input => {
  const canonical =
    '{"input":{"geoUrns":[],"keywords":"é","network":["S","O"],"page":1,"pageCount":1,"schools":["9","10"]},"operation":"search_people"}'
  const envelope = linkedinAtomicReadEnvelopeSchema.parse({ operation: 'search_people', input })
  expect(await hashLinkedInAtomicReadProviderRequest(envelope)).toBe(
    createHash('sha256').update(canonical).digest('hex'),
  )
})
