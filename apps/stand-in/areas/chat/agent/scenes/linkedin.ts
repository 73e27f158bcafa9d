/*
 * Reads LinkedIn through the user's device, for a search rule and for a set of scenes. Each script
 * runs inside a mission that is opened first and gives it a read function; without a mission the
 * turn only reports that a device is needed. Scripts that make two reads feed the first answer
 * into the second. People found are listed in the answer and passed on as external references.
 */
import type { SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import type { Quirk } from '../../../local-tools/missions.ts'
import { openMission, type ReadOnDevice } from '../../../local-tools/read-on-device.ts'
import { rule } from '../play.ts'
import type { LiveTurn } from '../turn.ts'
import { bullets, plain } from '../wording.ts'
import { pick, scene } from './scene.ts'

const KEYWORDS = 'engineer'
const MAX_KEYWORDS_LENGTH = 400

type Script = (turn: LiveTurn, read: ReadOnDevice) => Promise<void>

/**
 * Returns a function of the turn, so each run opens its own mission. If none opens, the script
 * never starts.
 */
const onDevice = (script: Script, quirk?: Quirk) => async (turn: LiveTurn) => {
  const read = openMission(turn, quirk)
  if (read) return script(turn, read)
  turn.toolResult('search_linkedin', { output: { needsDevice: true } })
}

const search = (read: ReadOnDevice, keywords = KEYWORDS) =>
  read('Searching LinkedIn', { operation: 'search_people', input: { keywords, network: ['F', 'S', 'O'] } })

function listPeople(
  turn: LiveTurn,
  heading: string,
  people: { name: string; publicId: string; headline?: string | null | undefined }[],
) {
  // People from LinkedIn are referred to by profile address, not by a contact id. The public id is
  // encoded so that special characters can't break the path, and an empty headline is left out.
  turn.refer(
    people.map(({ name, publicId, headline }): SemanticReference => ({
      kind: 'external',
      name,
      profileUrl: `${LINKEDIN_ORIGIN}/in/${encodeURIComponent(publicId)}`,
      ...(headline && { headline }),
    })),
  )
  const lines = people.map(({ name, headline }) => plain(headline ? `${name}, ${headline}` : name))
  return turn.say(people.length > 0 ? `${heading}\n\n${bullets(lines)}` : 'LinkedIn found nobody for that.')
}

/**
 * Without keywords, undefined reaches search, whose default then applies.
 */
const searchFor =
  (keywords?: string): Script =>
  async (turn, read) =>
    listPeople(turn, 'I read this on LinkedIn, from your Mac:', (await search(read, keywords)).data)

/**
 * Longer input is cut to its first 400 characters and not refused.
 */
export const searchLinkedIn = rule<LiveTurn>(
  /^search linkedin for (.+)$/i,
  'Search LinkedIn from this Mac',
  (turn, keywords) => onDevice(searchFor(keywords.slice(0, MAX_KEYWORDS_LENGTH)))(turn),
)

const QUIRKS: Quirk[] = ['expired handle', 'wrong envelope', 'wrong binding', 'lost answer']

/** One for each capability. All but the first two make two reads in one mission. */
const SCRIPTS: Record<string, Script> = {
  linkedin: searchFor(),
  async 'linkedin place'(turn, read) {
    const { data } = await read('Looking up London', { operation: 'resolve_location', input: { query: 'London' } })
    // An ambiguous answer offers several candidates. Any other is wrapped in a list and kept only
    // if it was resolved, so a place that wasn't found leaves an empty list and the text falls
    // back to “no such place”.
    const places = data.kind === 'ambiguous' ? data.candidates : [data].filter(place => place.kind === 'resolved')
    await turn.say(`LinkedIn knows ${places.map(({ label }) => plain(label)).join(' and ') || 'no such place'}.`)
  },
  async 'linkedin profile'(turn, read) {
    const person = pick((await search(read)).data)
    const { data } = await read('Reading a profile', { operation: 'get_profile', input: { publicId: person.publicId } })
    // A profile without a skills list counts as 0.
    await listPeople(turn, `This profile lists ${data.skills?.length ?? 0} skills:`, [person])
  },
  async 'linkedin mutuals'(turn, read) {
    // The second read needs an id that only the search answer supplies, so the two can't be
    // swapped or run at once.
    const { relationshipSubjectId } = pick((await search(read)).relationshipSubjects ?? [])
    const { data } = await read('Finding shared connections', {
      operation: 'find_relationship_candidates',
      input: { relationshipSubjectId },
    })
    await listPeople(turn, 'They could introduce you:', data)
  },
  async 'linkedin evidence'(turn, read) {
    const found = (await search(read)).data
    // The Set compares by identity: if both picks give the same person, the profile is read once.
    const people = [...new Set([pick(found), pick(found, 1)])]
    const reads = people.map(({ publicId }, index) => ({ index, operation: 'get_profile' as const, publicId }))
    const { data } = await read('Reading profiles', { operation: 'collect_candidate_evidence', input: { reads } })
    await listPeople(
      turn,
      'I could read these profiles:',
      people.filter((_, index) => data[index]?.status === 'done'),
    )
  },
}

/**
 * A script's key is also the name of its scene. The quirks all run the default search, so they
 * differ only in how the mission misbehaves, as in “linkedin lost answer”.
 */
export const linkedInScenes = [
  ...Object.entries(SCRIPTS).map(([name, script]) => scene(name, onDevice(script))),
  ...QUIRKS.map(quirk => scene(`linkedin ${quirk}`, onDevice(searchFor(), quirk))),
]
