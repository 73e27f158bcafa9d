/*
 * Plays one answer from start to saved end, apart from any client's connection. The writer fills
 * the answer and pushes chunks into the current segment, while one abort signal ends pauses and
 * handovers. When the play ends, fails or is stopped, the answer is saved first and the stream
 * closed after. A server shutdown skips both.
 */
import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import type { AreaContext } from '../../area.ts'
import { type Play, playAnswer } from '../agent/play.ts'
import type { Asking, LiveTurn } from '../agent/turn.ts'
import { createAnswerWriter } from './answer-writer.ts'
import { emptyAnswer } from './answer.ts'
import { openWorkSchedule } from './open-work.ts'
import { createSegment } from './segment.ts'
import type { TurnRequest } from './turn-request.ts'
import { type Question, saveAnswer } from './turn-rows.ts'

/** A turn that is being answered. It goes on when its client leaves. */
export interface Run {
  request: TurnRequest
  conversationId: string
  /** It has ended a stream, and waits for the client's device. */
  readonly isHandedOver: boolean
  /** Its latest stream, from the start. */
  response(): Response
  stop(reason: ChatTurnStopReason): Promise<void>
  /** Resolves once the answer is saved. */
  ended: Promise<void>
}

/** Plays the answer to a question that is already saved. */
export function startRun(server: AreaContext, asking: Asking, question: Question, play: Play<LiveTurn>): Run {
  const { time, database } = server
  const { turnId, conversationId } = question
  const answer = emptyAnswer(crypto.randomUUID())
  const controller = new AbortController()
  const { signal } = controller
  // Aborts without setting a stop reason, as the server's own signal tells this case apart later.
  const onServerStop = () => controller.abort()
  server.signal.addEventListener('abort', onServerStop)
  let segment = createSegment(conversationId)
  let stopReason: ChatTurnStopReason | null = null
  let isHandedOver = false

  const { writer, endText } = createAnswerWriter({
    answer,
    questionId: turnId,
    // Looks up the segment on each call, because a handover replaces it.
    emit: chunk => segment.push(chunk),
    pause: delayMs => sleep(time, delayMs, signal),
  })

  function stop(reason: ChatTurnStopReason) {
    // The first reason wins: after a stop by request, the catch block's 'failed' changes nothing.
    stopReason ??= reason
    controller.abort()
  }

  const turn: LiveTurn = {
    ...asking,
    ...writer,
    server,
    conversationId,
    signal,
    stop(reason) {
      stop(reason)
      // The throw unwinds the play at once, so no code after the call runs.
      throw signal.reason
    },
    // The play goes on after this. Later chunks are dropped by the closed segment, but the answer
    // still grows and is saved.
    cutStream: () => segment.close({ isCut: true }),
    leaveOpen(ending, afterMs) {
      answer.openWork = { state: 'open' }
      writer.data('open-work', answer.openWork)
      server.shared(openWorkSchedule).set(turnId, time.now() + afterMs, ending)
    },
    async handOver(resumed) {
      endText()
      segment.close()
      isHandedOver = true
      const stopped = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
      // A signal that has already aborted fires no further event, so the listener alone would miss
      // an earlier stop.
      signal.throwIfAborted()
      const value = await Promise.race([resumed, stopped])
      isHandedOver = false
      segment = createSegment(conversationId)
      // The new stream repeats the answer's id, so both streams belong to one message.
      segment.push({ type: 'start', messageId: answer.id })
      return value
    },
  }

  async function run() {
    segment.push({ type: 'start', messageId: answer.id })
    try {
      await playAnswer(turn, play, () => time.now() - question.at)
    } catch (error) {
      if (!signal.aborted) console.error('[stand-in] the scripted agent failed', error)
      stop('failed')
    }
    server.signal.removeEventListener('abort', onServerStop)
    // The next start marks the turn as failed.
    if (server.signal.aborted) return
    endText()
    // Read once before the write, so that a stop during the save can't make the stream's ending
    // differ from the saved reason.
    const reason = stopReason
    // A tool stopped midway leaves its step 'active'. Such steps are not saved, or they would seem
    // to run forever.
    answer.workSteps = answer.workSteps.filter(step => step.state === 'done')
    try {
      // Saved before the closing chunk, so a client that sees the finish can already read the
      // answer.
      await database.write(transaction => saveAnswer(transaction, question, answer, { at: time.now(), reason }))
      segment.push(reason ? { type: 'error', errorText: reason } : { type: 'finish' })
      segment.close()
    } catch (error) {
      console.error('[stand-in] an answer was not saved', error)
      segment.close({ isCut: true })
    }
  }

  const ended = run()
  return {
    request: asking.request,
    conversationId,
    // A getter, since a plain property would keep the value from the start.
    get isHandedOver() {
      return isHandedOver
    },
    response: () => segment.response(),
    stop(reason) {
      stop(reason)
      // Lets the caller wait for the run to end before it reads the turn's saved status.
      return ended
    },
    ended,
  }
}
