import type { ChatToolCall, OpenWork } from '@zenqo/contracts/chat/messages.ts'
import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { toStorableText } from '@zenqo/contracts/storable-text.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, type Queryable, queryRows } from '../../../database/query.ts'
import { asText } from '../../../sample/world/moments.ts'
import type { Input } from '../../inputs/inputs.ts'
import type { Answer } from './answer.ts'

// A turn's id is also that of its question in `chat_messages` and of its row in `agent_runs`.

const MAX_TITLE_LENGTH = 80

export interface Question {
  turnId: string
  conversationId: string
  text: string
  inputs: Input[]
  at: number
}

export interface SavedTurn {
  turnId: string
  conversationId: string
  question: string
  inputs: Input[]
  status: 'running' | 'completed' | 'stopped'
  reason: ChatTurnStopReason | null
  /** Null until the turn ends. */
  answer: Answer | null
}

/** Saves the question with a running turn, in a new conversation if there is none with its id. */
export async function saveQuestion(on: Queryable, account: AccountScope, question: Question) {
  const { turnId, conversationId, text, inputs, at } = question
  const title = toStorableText(text.replace(/\s+/g, ' ').trim(), MAX_TITLE_LENGTH) || null
  await queryRows(
    on,
    sql`INSERT INTO chat_conversations (id, user_id, workspace_id, title, created_at, updated_at)
      VALUES (${conversationId}, ${account.userId}, ${account.workspaceId}, ${title}, ${asText(at)}, ${asText(at)})
      ON CONFLICT (id) DO NOTHING`,
  )
  await appendMessage(on, conversationId, { id: turnId, role: 'user', content: text, toolCalls: [] }, at)
  await queryRows(
    on,
    sql`INSERT INTO agent_runs
        (id, user_id, workspace_id, conversation_id, kind, status, model, prompt_version, metadata, started_at)
      VALUES (${turnId}, ${account.userId}, ${account.workspaceId}, ${conversationId}, 'chat', 'running', 'script', '1',
        ${JSON.stringify({ inputs })}, ${asText(at)})`,
  )
}

/** Whether an answer is worth a message of its own. */
export const hasContent = ({ content, toolCalls, semanticReferences, files }: Answer) =>
  Boolean(content || toolCalls.length > 0 || semanticReferences || files)

/** Ends the turn. A stopped one keeps what it had said and done. */
export async function saveAnswer(
  on: Queryable,
  { turnId, conversationId }: Question,
  answer: Answer,
  { at, reason }: { at: number; reason: ChatTurnStopReason | null },
) {
  const { content, toolCalls, ...details } = answer
  const messageId = hasContent(answer) ? answer.id : null
  if (messageId) await appendMessage(on, conversationId, { id: messageId, role: 'assistant', content, toolCalls }, at)
  else await touchConversation(on, conversationId, at)
  await queryRows(
    on,
    sql`UPDATE agent_runs SET status = ${reason ? 'stopped' : 'completed'}, error_code = ${reason},
        assistant_message_id = ${messageId}, metadata = metadata || ${JSON.stringify({ answer: details })}::jsonb,
        finished_at = ${asText(at)}
      WHERE id = ${turnId}`,
  )
}

export async function saveOpenWork(on: Queryable, turnId: string, openWork: OpenWork, at: number) {
  const [run] = await queryRows(
    on,
    sql<{ conversationId: string }>`UPDATE agent_runs
      SET metadata = jsonb_set(metadata, '{answer,openWork}', ${JSON.stringify(openWork)}::jsonb)
      WHERE id = ${turnId} RETURNING conversation_id AS "conversationId"`,
  )
  if (run) await touchConversation(on, run.conversationId, at)
}

/** Removes this question and all that follows it. Returns false when the conversation has no such question. */
export async function truncateFrom(on: Queryable, conversationId: string, questionId: string) {
  const removed = await queryRows(
    on,
    sql`DELETE FROM chat_messages WHERE conversation_id = ${conversationId} AND created_at >= (
        SELECT created_at FROM chat_messages WHERE id = ${questionId} AND conversation_id = ${conversationId} AND role = 'user'
      ) RETURNING id`,
  )
  return removed.length > 0
}

/** The turns of a conversation in their order, or the one with this id. Turns that an edit removed are left out. */
export async function readTurns(
  on: Queryable,
  account: AccountScope,
  which: { conversationId: string } | { turnId: string },
): Promise<SavedTurn[]> {
  type Row = Omit<SavedTurn, 'answer'> & {
    details: Omit<Answer, 'content' | 'toolCalls'> | null
    content: string | null
    toolCalls: ChatToolCall[] | null
  }
  const condition = 'turnId' in which ? sql`q.id = ${which.turnId}` : sql`q.conversation_id = ${which.conversationId}`
  const rows = await queryRows(
    on,
    sql<Row>`SELECT r.id AS "turnId", r.conversation_id AS "conversationId", q.content AS question,
        r.metadata -> 'inputs' AS inputs, r.status, r.error_code AS reason, r.metadata -> 'answer' AS details,
        a.content, a.tool_invocations AS "toolCalls"
      FROM chat_messages q JOIN agent_runs r ON r.id = q.id LEFT JOIN chat_messages a ON a.id = r.assistant_message_id
      WHERE ${condition} AND ${ownedBy(account, 'r')} ORDER BY q.created_at`,
  )
  return rows.map(({ details, content, toolCalls, ...turn }) => ({
    ...turn,
    answer: details && { ...details, content: content ?? '', toolCalls: toolCalls ?? [] },
  }))
}

type Message = Pick<Answer, 'id' | 'content' | 'toolCalls'> & { role: 'user' | 'assistant' }

async function appendMessage(on: Queryable, conversationId: string, message: Message, at: number) {
  await touchConversation(on, conversationId, at)
  await queryRows(
    on,
    sql`INSERT INTO chat_messages (id, conversation_id, workspace_id, role, content, tool_invocations, created_at)
      SELECT ${message.id}, id, workspace_id, ${message.role}, ${message.content}, ${JSON.stringify(message.toolCalls)}, updated_at
      FROM chat_conversations WHERE id = ${conversationId}`,
  )
}

/** The time always moves on, since it also orders the messages. */
const touchConversation = (on: Queryable, id: string, at: number) =>
  queryRows(
    on,
    sql`UPDATE chat_conversations SET updated_at = greatest(${asText(at)}::timestamptz, updated_at + interval '1 millisecond')
      WHERE id = ${id}`,
  )
