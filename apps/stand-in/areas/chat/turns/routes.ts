import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows, writeRows } from '../../../database/query.ts'
import { readBody } from '../../../http/read-body.ts'
import { HttpError } from '../../../http/responses.ts'
import type { Routes } from '../../../http/routes.ts'
import type { AreaContext } from '../../area.ts'
import { inputRecords } from '../../inputs/inputs.ts'
import { savedPreferences } from '../../preferences/preferences.ts'
import { choosePlay } from '../agent/agent.ts'
import type { Asking } from '../agent/turn.ts'
import { readConversation } from '../conversation-rows.ts'
import { withPresentCards } from '../present-cards.ts'
import { replayChunks } from './answer.ts'
import { openWorkSchedule } from './open-work.ts'
import { startRun } from './run.ts'
import { runningTurns } from './runs.ts'
import { createSegment } from './segment.ts'
import { StopRequest, TurnRequest } from './turn-request.ts'
import { readTurns, saveQuestion, truncateFrom } from './turn-rows.ts'

const notReady = (conversationId: string | null) =>
  new Response(null, {
    status: 202,
    headers: { 'retry-after': '1', ...(conversationId && { 'x-conversation-id': conversationId }) },
  })

const conflict = (reason: ChatTurnStopReason, conversationId: string) =>
  Response.json({ code: 'CONFLICT', reason }, { status: 409, headers: { 'x-conversation-id': conversationId } })

/** Runs each turn once, however often it is posted. */
export function turnRoutes(server: AreaContext): Routes {
  const { database, time, signedIn } = server
  const runs = server.shared(runningTurns)
  server.shared(openWorkSchedule)
  // Two posts of one turn, or a post and its stop, must not both find that it hasn't begun.
  const section = createExclusiveSection()
  void section.run(() =>
    writeRows(database, sql`UPDATE agent_runs SET status = 'stopped', error_code = 'failed' WHERE status = 'running'`),
  )

  /** Null for a turn that hasn't begun. */
  async function repeatTurn(account: AccountScope, turnId: string) {
    const run = runs.get(turnId)
    if (run) return run.isHandedOver ? run.response() : notReady(run.conversationId)
    const [known] = await readRows(
      database,
      sql<{ id: string }>`
        SELECT conversation_id AS id FROM agent_runs r WHERE id = ${turnId} AND ${ownedBy(account, 'r')}`,
    )
    if (!known) return null
    const [saved] = await database.read(reader => readTurns(reader, account, { turnId }))
    if (!saved) return conflict('changed_elsewhere', known.id)
    if (saved.reason || !saved.answer) return conflict(saved.reason ?? 'failed', known.id)
    const segment = createSegment(known.id)
    const toolCalls = await withPresentCards(server, saved.answer.toolCalls)
    replayChunks({ ...saved.answer, toolCalls }).forEach(segment.push)
    segment.close()
    return segment.response()
  }

  async function beginTurn(account: AccountScope, request: TurnRequest) {
    const { turnId, truncateAfterMessageId } = request
    const conversationId = request.conversationId ?? crypto.randomUUID()
    if (request.conversationId) await readConversation(database, account, conversationId)
    if ([...runs.values()].some(run => run.conversationId === conversationId)) return conflict('busy', conversationId)

    const asking = describeAsking(server, account, request)
    if (asking.inputs.some(input => input.voiceMessage && !input.transcript)) {
      throw new HttpError(422, { code: 'audio_no_speech', reason: 'audio_no_speech' })
    }
    const play = choosePlay(asking)
    if ((await play.isReady?.({ ...asking, server })) === false) return notReady(request.conversationId)

    const question = { turnId, conversationId, text: asking.text, inputs: asking.inputs, at: time.now() }
    const isSaved = await database.write(async transaction => {
      if (truncateAfterMessageId && !(await truncateFrom(transaction, conversationId, truncateAfterMessageId)))
        return false
      await saveQuestion(transaction, account, question)
      return true
    })
    if (!isSaved) return conflict('changed_elsewhere', conversationId)
    const run = startRun(server, asking, question, play)
    runs.set(turnId, run)
    void run.ended.then(() => runs.delete(turnId))
    return run.response()
  }

  return {
    'POST /api/chat': signedIn(async ({ request, account }) => {
      const turn = await readBody(request, TurnRequest)
      return section.run(async () => (await repeatTurn(account, turn.turnId)) ?? beginTurn(account, turn))
    }),
    'POST /api/chat/turns/stop': signedIn(async ({ request, account }) => {
      const { turnId, reason } = await readBody(request, StopRequest)
      await section.run(async () => runs.get(turnId)?.stop(reason))
      const [saved] = await database.read(reader => readTurns(reader, account, { turnId }))
      if (!saved) throw new HttpError(404, { code: 'NOT_FOUND' })
      return Response.json({ ok: true, settled: saved.status })
    }),
  }
}

function describeAsking(
  { database, records, record, time }: AreaContext,
  account: AccountScope,
  request: TurnRequest,
): Asking {
  return {
    request,
    account,
    // The database can't store a NUL.
    text: request.messages.at(-1)!.content.replaceAll('\0', ''),
    inputs: (request.inputIds ?? []).flatMap(id => records(inputRecords).get(id) ?? []),
    now: time.now(),
    timezone: record(savedPreferences).get().timezone,
    query: query => readRows(database, query),
  }
}
