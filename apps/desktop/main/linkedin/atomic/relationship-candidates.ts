import type { RelationshipCandidatesInput } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { SduiReadDeps } from '../sdui/guarded-read.ts'
import { readSharedConnectionsPage, sduiRelationshipCandidatesProvider } from '../sdui/shared-connections.ts'
import { type AtomicReadOutcome, counted, failedSduiRead, succeeded } from './outcome.ts'

const operation = 'find_relationship_candidates'

/** With a page or keywords, the result also carries paging, counts and member ids. */
export function findRelationshipCandidates(input: RelationshipCandidatesInput, deps: SduiReadDeps) {
  return input.page || input.keywords ? readPage(input, deps) : readCandidates(input, deps)
}

async function readPage(input: RelationshipCandidatesInput, deps: SduiReadDeps): Promise<AtomicReadOutcome> {
  const read = await readSharedConnectionsPage(deps, input)
  if (!read.ok) return failedSduiRead(read.error)
  const { people, capped, ...paging } = read.data
  return succeeded(
    `Read page ${paging.page} of shared LinkedIn connections, ${counted(people.length, 'person', 'people')}.`,
    {
      operation,
      data: people.map(({ name, publicId, othersCount }) => ({ name, publicId, degree: '1st', othersCount })),
      ...paging,
      relationshipSubjects: people.flatMap(({ publicId, relationshipSubjectId }) =>
        relationshipSubjectId ? [{ candidatePublicId: publicId, relationshipSubjectId }] : [],
      ),
    },
    capped,
  )
}

async function readCandidates(input: RelationshipCandidatesInput, deps: SduiReadDeps): Promise<AtomicReadOutcome> {
  const read = await sduiRelationshipCandidatesProvider(deps).invoke(input)
  if (!read.ok) return failedSduiRead(read.error)
  const identities = read.data.length === 1 ? 'identity' : 'identities'
  const summary = `Read ${read.data.length} candidate-scoped LinkedIn relationship ${identities}.`
  return succeeded(summary, { operation, data: read.data })
}
