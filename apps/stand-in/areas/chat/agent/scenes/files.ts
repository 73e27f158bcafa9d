/*
 * Plays two scenes: an answer that cites web sources, and an answer with files attached. The
 * sources are a fixed list returned by a tool call and linked again in the text. The files are
 * stored in the server's records under a fresh id, and the turn receives only references to them.
 */
import type { ChatFileRef } from '@zenqo/contracts/chat/messages.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { fileRecords } from '../../../inputs/inputs.ts'
import { castOf, scene } from './scene.ts'

/**
 * The scene links the first two by position, so they must stay in front. The others vary the form:
 * one has no source name, and one points to LinkedIn.
 */
const CLAIMS = [
  {
    text: 'Shore power cuts emissions in port.',
    source: 'Port Review',
    url: 'https://port-review.example/shore-power',
  },
  {
    text: 'Most large ports plan it.',
    source: 'Maritime Weekly',
    url: 'https://www.maritime-weekly.example/2026/ports',
  },
  { text: 'Grid connections take longest.', url: 'https://grid.example/connections' },
  { text: 'Ferries came first.', source: 'Ferry Facts', url: 'https://ferries.example/history' },
  { text: 'A harbour master wrote about it.', source: 'LinkedIn', url: `${LINKEDIN_ORIGIN}/posts/example` },
]

export const fileScenes = [
  scene('sources', async turn => {
    await turn.tool('web_lookup', { query: 'shore power' }, 'Searching the web', async () => ({ claims: CLAIMS }))
    // Mixes a bare address inside brackets, a Markdown link, a nested list and a word that begins
    // with a dot, each of which a renderer could split wrongly.
    await turn.say(
      `Shore power cuts emissions in port (see ${CLAIMS[0]!.url}) quickly, and [most large ports](${CLAIMS[1]!.url}) plan it.\n\n- What takes longest\n  - the grid connection\n  - editing .env files`,
    )
  }),
  scene('files', async turn => {
    const { people } = await castOf(turn)
    const make = (name: string, mediaType: string, text: string): ChatFileRef => {
      const id = crypto.randomUUID()
      turn.server.records(fileRecords).set(id, { mediaType, base64: Buffer.from(text).toString('base64') })
      // Counts bytes, not characters: “é” has a length of 1 but takes 2 bytes in UTF-8.
      return { id, name, mediaType, bytes: Buffer.byteLength(text) }
    }
    await turn.say('Here are three files. The last one is lost, so opening it fails.')
    // Names are quoted and their inner quotes doubled, so a comma or a quote in a name can't break
    // the CSV row. The last reference has an id under which nothing was stored, which is what
    // makes it fail to open.
    turn.attach([
      make(
        'people.csv',
        'text/csv',
        ['name,email', ...people.map(({ fullName, email }) => `"${fullName.replaceAll('"', '""')}",${email}`)].join(
          '\n',
        ),
      ),
      make('summary.md', 'text/markdown', `# Summary\n\nThe list has ${people.length} people.\n`),
      { id: crypto.randomUUID(), name: 'lost-report.pdf', mediaType: 'application/pdf', bytes: 2_400_000 },
    ])
  }),
]
