import type { Writable } from 'node:stream'
import { isRecord, parseJson } from '@zenqo/contracts/json.ts'
import { MCP_ERROR_TAXONOMY } from '@zenqo/contracts/mcp/protocol.ts'

type FrameId = string | number

export const toolsChangedFrame = JSON.stringify({ jsonrpc: '2.0', method: 'notifications/tools/list_changed' })

/** Whether it is a JSON-RPC message or a batch, and not a plain refusal such as `{"error":"rate_limited"}`. */
export const isMessage = (value: unknown) =>
  Array.isArray(value) ||
  (isRecord(value) && (typeof value.method === 'string' || 'result' in value || isRecord(value.error)))

const idOf = (message: unknown) =>
  isRecord(message) && (typeof message.id === 'string' || typeof message.id === 'number') ? message.id : undefined

/** The few members that routing and error replies need. A batch has none of them. */
export function inspectFrame(frame: string) {
  const parsed = parseJson(frame)
  const { method, params } = isRecord(parsed) ? parsed : {}
  return {
    id: idOf(parsed),
    method: typeof method === 'string' ? method : undefined,
    params: isRecord(params) ? params : undefined,
  }
}

export const unavailableEnvelope = (id: FrameId, message: string) =>
  JSON.stringify({
    jsonrpc: '2.0',
    id,
    error: { code: -32000, message, data: { errorClass: 'unavailable', ...MCP_ERROR_TAXONOMY.unavailable } },
  })

/** Undefined for a notification or a batch, which can't be answered. */
export function mcpStdioUnavailableFrame(frame: string, message: string): string | undefined {
  const { id } = inspectFrame(frame)
  return id === undefined ? undefined : unavailableEnvelope(id, message)
}

/** The data of each event; empty for an event that has none. */
export function readEventData(stream: string): string[] {
  const events = stream.replace(/\r\n?/g, '\n').split('\n\n')
  return events.map(event => {
    const lines = event.split('\n').filter(line => line.startsWith('data:'))
    return lines.map(line => line.replace(/^data: ?/, '')).join('\n')
  })
}

/** The server leaves the id out when it refuses a request unread, and the client would wait for its answer forever. */
export function stampMissingErrorIds(frame: string, body: string): string {
  const request = parseJson(frame)
  const answer = parseJson(body)
  const isBatch = Array.isArray(request) && Array.isArray(answer)
  const requests: unknown[] = isBatch ? request : [request]
  const answers: unknown[] = isBatch ? answer : [answer]
  const stamped = answers.map((member, index) => stamp(member, idOf(requests[index])))
  if (stamped.every((member, index) => member === answers[index])) return body
  return JSON.stringify(isBatch ? stamped : stamped[0])
}

function stamp(answer: unknown, id: FrameId | undefined) {
  if (id === undefined || !isRecord(answer)) return answer
  const lacksId = isRecord(answer.error) && typeof answer.method !== 'string' && (answer.id ?? null) === null
  return lacksId ? { ...answer, id } : answer
}

/** One write, so that no other frame can land inside this one. */
export function writeFrame(output: Writable, frame: string | undefined): void {
  if (frame !== undefined && output.writable) output.write(`${frame}\n`)
}
