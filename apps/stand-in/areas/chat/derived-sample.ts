import { sql } from '@zenqo/local-db/schema/sql.ts'
import { queryRows } from '../../database/query.ts'
import { insertRows } from '../../sample/insert-rows.ts'
import { asText, HOUR_MS, MINUTE_MS } from '../../sample/world/moments.ts'
import { createOwner } from '../../sample/world/owner.ts'
import { createRandom } from '../../sample/world/random.ts'
import type { DerivedSample } from '../../sample/world/world.ts'
import { documentRecords } from '../documents/documents.ts'
import { fileRecords, type Input } from '../inputs/inputs.ts'
import { findContacts } from './agent/lookup/people.ts'
import { firstFit, playAnswer } from './agent/play.ts'
import { fallback } from './agent/rules/fallback.ts'
import { READING_RULES } from './agent/rules/reading.ts'
import type { Asking } from './agent/turn.ts'
import { hum } from './sample-voice.ts'
import { createAnswerWriter } from './turns/answer-writer.ts'
import { emptyAnswer } from './turns/answer.ts'
import { saveAnswer, saveQuestion } from './turns/turn-rows.ts'

interface Script {
  questions: string[]
  hoursAgo: number
  mark?: 'archived' | 'stopped' | 'untitled' | 'voice' | 'document' | 'texting'
}

const LONG_TURNS = 200

function scriptsAbout(name: string, company: string, city: string): Script[] {
  const round = [
    `Who do I know in ${city}?`,
    `Tell me about ${name}`,
    `How many people do I know at ${company}?`,
    `Mail from ${name}`,
  ]
  return [
    { hoursAgo: 1, questions: ['What is on tomorrow?'] },
    { hoursAgo: 2, questions: ['What is due today?'], mark: 'voice' },
    { hoursAgo: 3, questions: ['What is on today?', 'What is new?'], mark: 'texting' },
    { hoursAgo: 5, questions: ['Who do I know in London?'] },
    { hoursAgo: 22, questions: [`Tell me about ${name}`, `Any mail from ${name}?`] },
    { hoursAgo: 27, questions: [`Who do I know at ${company}?`], mark: 'document' },
    { hoursAgo: 30, questions: ['What is new?'] },
    { hoursAgo: 46, questions: ['How many people do I know?', 'Find mail about the contract'], mark: 'stopped' },
    { hoursAgo: 52, questions: ['Whom have I not spoken to for long?'] },
    { hoursAgo: 75, questions: ['How many contacts do I have in Norway?'], mark: 'untitled' },
    { hoursAgo: 98, questions: ['Find mail about the berth'] },
    { hoursAgo: 120, questions: ['What can you do?'] },
    { hoursAgo: 150, questions: ['What are my tasks?'] },
    { hoursAgo: 170, questions: Array.from({ length: LONG_TURNS }, (_, index) => round[index % round.length]!) },
    { hoursAgo: 200, questions: ['Who do I know with the title engineer?'] },
    { hoursAgo: 400, questions: ['Who do I know in Lisbon?'], mark: 'archived' },
  ]
}

/** Past conversations, as the rules that only read answer them from the rest of the sample. */
const addConversations: DerivedSample = async (database, { now, seed = 'zenqo' }) => {
  const account = createOwner(seed)
  const random = createRandom(`${seed} chat`)
  // The long conversation repeats its questions, and a large sample has no indexes yet.
  const results = new Map<string, Promise<unknown[]>>()
  const query: Asking['query'] = <Row>(statement: Parameters<typeof queryRows<Row>>[1]) => {
    const key = JSON.stringify(statement)
    if (!results.has(key)) results.set(key, queryRows(database, statement))
    return results.get(key) as Promise<Row[]>
  }

  async function addVoiceNote(transcript: string): Promise<Input> {
    const { wav, peaks } = hum(3)
    const fileId = random.uuid()
    await insertRows(database, fileRecords.rows([[fileId, { mediaType: 'audio/wav', base64: wav.toString('base64') }]]))
    return {
      id: random.uuid(),
      name: 'voice.wav',
      mime: 'audio/wav',
      status: 'read',
      fileId,
      voiceMessage: true,
      peaks,
      durationSeconds: 3,
      transcript,
    }
  }

  async function addDocument(title: string, markdown: string, at: number) {
    const id = random.uuid()
    await insertRows(database, documentRecords.rows([[id, { id, title, markdown, updatedAt: asText(at) }]]))
    return { kind: 'document', documentId: id, name: title } as const
  }

  const [contact] = (await findContacts({ query, account }, sql`c.last_touch_channel = 'email'`, { limit: 1 })).contacts
  const company = contact?.company ?? 'Tidewell'
  for (const { questions, hoursAgo, mark } of scriptsAbout(
    contact?.fullName ?? account.name,
    company,
    contact?.city ?? 'London',
  )) {
    const conversationId = random.uuid()
    for (const [index, text] of questions.entries()) {
      const at = now - hoursAgo * HOUR_MS - (questions.length - index) * MINUTE_MS
      const inputs = mark === 'voice' ? [await addVoiceNote(text)] : []
      const question = { turnId: random.uuid(), conversationId, text, inputs, at }
      const request = { turnId: question.turnId, conversationId, messages: [] }
      const asking: Asking = { request, account, text, inputs, now: at, timezone: account.place.timezone, query }
      const answer = emptyAnswer(random.uuid())
      const elapsedMs = random.integer(900, 3500)
      const isStopped = mark === 'stopped' && index === questions.length - 1
      const { writer } = createAnswerWriter({ answer, questionId: question.turnId, emit() {}, async pause() {} })
      if (!isStopped)
        await playAnswer({ ...asking, ...writer }, firstFit(READING_RULES, asking) ?? fallback, () => elapsedMs)
      if (mark === 'document') answer.documents = [await addDocument(`People at ${company}`, answer.content, at)]
      await saveQuestion(database, account, question)
      await saveAnswer(database, question, answer, { at: at + elapsedMs, reason: isStopped ? 'stopped' : null })
    }
    await queryRows(
      database,
      sql`UPDATE chat_conversations SET is_archived = ${mark === 'archived' ? 1 : 0},
          title = CASE WHEN ${mark !== 'untitled'} THEN title END,
          metadata = ${JSON.stringify(mark === 'texting' ? { surface: 'texting' } : {})}
        WHERE id = ${conversationId}`,
    )
  }
}

export default addConversations
