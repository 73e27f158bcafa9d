import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { record } from '@zenqo/contracts/json.ts'
import { turnStopReasonForResponse } from '../turn-stop.ts'

interface TurnFailureDetails {
  /** The server's own sentence for the user, in place of the reason's. */
  shown?: string | undefined
  /** The connection or the stream broke, so the server may still finish the turn. */
  transport?: boolean
  /** The status with which the server refused the turn's post. */
  refusedWith?: number
}

/** Ends a turn. The message is for monitoring; the user reads the sentence of the reason. */
export class TurnFailure extends Error {
  override readonly name = 'TurnFailure'
  readonly reason: ChatTurnStopReason
  readonly details: TurnFailureDetails

  constructor(reason: ChatTurnStopReason, message: string, details: TurnFailureDetails = {}) {
    super(message)
    this.reason = reason
    this.details = details
  }
}

export function responseFailureDetail(status: number, body: unknown): string {
  const { code, reason, message } = record(body) ?? {}
  return [`status ${status}`, code, reason, message].filter(text => typeof text === 'string').join(': ')
}

export function responseFailure(status: number, body: unknown, details?: TurnFailureDetails): TurnFailure {
  return new TurnFailure(turnStopReasonForResponse(status, body), responseFailureDetail(status, body), details)
}

/** Empty for a body that is not a JSON object, such as a gateway's error page. */
export async function readJsonObject(response: Response): Promise<Record<string, unknown>> {
  return record(await response.json().catch(() => null)) ?? {}
}

/** Frees the host's stream behind a response that nobody will read. It rejects only if that stream has ended. */
export const discardBody = (response: Response) => void response.body?.cancel().catch(() => {})
