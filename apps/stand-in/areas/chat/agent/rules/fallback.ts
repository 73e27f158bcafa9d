import { sql } from '@zenqo/local-db/schema/sql.ts'
import { findContacts } from '../lookup/people.ts'
import type { Play } from '../play.ts'
import type { Turn } from '../turn.ts'
import { bullets, joined, plain } from '../wording.ts'

/** For a question that no rule understands. */
export const fallback: Play<Turn> = {
  plan: 'Say what I can answer',
  async answer(turn) {
    const [contact] = (await findContacts(turn, sql`c.location_city IS NOT NULL`, { limit: 1 })).contacts
    const questions = [
      contact?.city ? `Who do I know in ${plain(contact.city)}?` : 'How many people do I know?',
      contact ? `Tell me about ${plain(contact.fullName)}` : 'What is new?',
      'What is on tomorrow?',
      'What is due today?',
      contact ? `Find a time with ${plain(contact.fullName)}` : 'Remind me to plan the week tomorrow',
    ]
    const files = turn.inputs.filter(input => !input.voiceMessage).map(input => plain(input.name))
    const paragraphs = [
      'A script answers here, not a language model. It reads your real data, but understands only a few kinds of question, and this is none of them.',
      files.length > 0 && `I have kept ${joined(files)}, but a script can’t read files.`,
      `Try one of these:\n\n${bullets(questions)}`,
      'Or say “show” to list the scenes that play every kind of card.',
    ]
    await turn.say(paragraphs.filter(Boolean).join('\n\n'))
  },
}
