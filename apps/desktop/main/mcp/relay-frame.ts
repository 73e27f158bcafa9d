import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { isRecord, parseJson } from '@zenqo/contracts/json.ts'
import {
  MCP_DEVICE_PATH,
  MCP_LEGACY_PROTOCOL_VERSION,
  MCP_METHOD_HTTP_HEADER,
  MCP_NAME_HTTP_HEADER,
  MCP_PROTOCOL_HTTP_HEADER,
  MCP_PROTOCOL_METADATA_KEY,
  MCP_SESSION_HTTP_HEADER,
} from '@zenqo/contracts/mcp/protocol.ts'
import { isCredentialRejected } from '../server/credential-rejection.ts'
import type { ServerTransportRequest, ServerTransportResponse } from '../server/transport.ts'
import { inspectFrame, isMessage, mcpStdioUnavailableFrame, readEventData, stampMissingErrorIds } from './frames.ts'

const MCP_LOCAL_DEVICE_RESOURCE = API_ORIGIN + MCP_DEVICE_PATH
const UNREACHABLE_MESSAGE = 'Open zenqo and try again.'
const NO_ANSWER_MESSAGE = 'Zenqo is temporarily unavailable.'

/** Of one client connection. */
export interface McpRelayState {
  negotiatedProtocolVersion?: string
  legacySessionId?: string
}

export interface McpRelayRequest {
  frame: string
  state: McpRelayState
  /** The whole header value. */
  authorization: string
  userAgent?: string | undefined
}

export interface McpRelayResult {
  state: McpRelayState
  responseFrames: (string | undefined)[]
  /** The server refused the device credential. */
  authorizationChanged: boolean
}

const PLAIN_HEADER_VALUE = /^[!-~]([ -~]*[!-~])?$/
const COMPLETE_BASE64_SENTINEL = /^=\?base64\?[A-Za-z0-9+/]+={0,2}\?=$/

function encodeMcpHeaderValue(value: string): string {
  if (PLAIN_HEADER_VALUE.test(value) && !COMPLETE_BASE64_SENTINEL.test(value)) return value
  return `=?base64?${Buffer.from(value).toString('base64')}?=`
}

/** The parameter that names the target of a method. */
const NAME_PARAMETERS = new Map([
  ['tools/call', 'name'],
  ['prompts/get', 'name'],
  ['resources/read', 'uri'],
])

function routingHeaders({ frame, state }: McpRelayRequest): Record<string, string> {
  const { method, params = {} } = inspectFrame(frame)
  const version = isRecord(params._meta) ? params._meta[MCP_PROTOCOL_METADATA_KEY] : undefined
  if (typeof version === 'string' && method !== undefined) {
    const parameter = NAME_PARAMETERS.get(method)
    const name = parameter && params[parameter]
    return {
      [MCP_PROTOCOL_HTTP_HEADER]: version,
      [MCP_METHOD_HTTP_HEADER]: method,
      ...(typeof name === 'string' && { [MCP_NAME_HTTP_HEADER]: encodeMcpHeaderValue(name) }),
    }
  }
  const { negotiatedProtocolVersion, legacySessionId } = state
  if (negotiatedProtocolVersion !== MCP_LEGACY_PROTOCOL_VERSION || !legacySessionId || method === 'initialize')
    return {}
  return { [MCP_PROTOCOL_HTTP_HEADER]: MCP_LEGACY_PROTOCOL_VERSION, [MCP_SESSION_HTTP_HEADER]: legacySessionId }
}

export const buildMcpStdioHttpRequest = (request: McpRelayRequest): ServerTransportRequest => ({
  method: 'POST',
  url: MCP_LOCAL_DEVICE_RESOURCE,
  headers: {
    Accept: 'application/json, text/event-stream',
    Authorization: request.authorization,
    'Content-Type': 'application/json',
    Origin: API_ORIGIN,
    ...(request.userAgent && { 'User-Agent': request.userAgent }),
    ...routingHeaders(request),
  },
  body: request.frame,
})

/** Posts one frame to the server. A failure to reach it becomes an error frame. */
export async function relayMcpStdioFrame(
  request: McpRelayRequest,
  send: (request: ServerTransportRequest) => Promise<ServerTransportResponse>,
): Promise<McpRelayResult> {
  const { frame, state } = request
  const response = await send(buildMcpStdioHttpRequest(request)).catch(() => null)
  if (!response) {
    const responseFrames = [mcpStdioUnavailableFrame(frame, UNREACHABLE_MESSAGE)]
    return { state, responseFrames, authorizationChanged: false }
  }
  const legacySessionId = response.headers[MCP_SESSION_HTTP_HEADER.toLowerCase()]
  return {
    state: legacySessionId ? { negotiatedProtocolVersion: MCP_LEGACY_PROTOCOL_VERSION, legacySessionId } : state,
    responseFrames: response.status === 202 ? [] : toResponseFrames(frame, response),
    authorizationChanged: isCredentialRejected(response),
  }
}

/**
 * An HTML error page or indented JSON would break the line protocol, and a client ignores JSON that is no message. JSON
 * has line breaks only between tokens.
 */
function toResponseFrames(frame: string, { headers, text }: ServerTransportResponse) {
  const isStream = /^text\/event-stream\b/i.test(headers['content-type'] ?? '')
  const messages = (isStream ? readEventData(text()) : [text()]).filter(message => isMessage(parseJson(message)))
  const frames = messages.map(message => stampMissingErrorIds(frame, message).replace(/[\r\n]/g, ''))
  // A stream also has notifications, and can break off before the answer.
  const isAnswered = isStream
    ? frames.some(each => inspectFrame(each).id === inspectFrame(frame).id)
    : frames.length > 0
  return isAnswered ? frames : [...frames, mcpStdioUnavailableFrame(frame, NO_ANSWER_MESSAGE)]
}
