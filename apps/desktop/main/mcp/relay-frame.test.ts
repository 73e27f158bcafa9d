import { expect, test } from 'vitest'
import { unavailableEnvelope } from './frames.ts'
import { McpStdioLineDecoder } from './line-decoder.ts'
import { buildMcpStdioHttpRequest, relayMcpStdioFrame } from './relay-frame.ts'

const REQUEST = '{"id":7,"method":"tools/list"}'
const NO_ANSWER = unavailableEnvelope(7, 'Zenqo is temporarily unavailable.')
const SESSION = { negotiatedProtocolVersion: '2025-11-25', legacySessionId: 's' }
const call = (name: string) => ({
  method: 'tools/call',
  params: { name, _meta: { 'io.modelcontextprotocol/protocolVersion': 'v' } },
})
const declared = (name: string) => ({ 'MCP-Protocol-Version': 'v', 'Mcp-Method': 'tools/call', 'Mcp-Name': name })

test.each([
  [call('who_do_i_know'), declared('who_do_i_know')],
  [call(' é'), declared('=?base64?IMOp?=')],
  [call('=?base64?YQ==?='), declared('=?base64?PT9iYXNlNjQ/WVE9PT89?=')],
  [call(''), declared('=?base64??=')],
  [
    { method: 'tools/call', params: { name: 'a' } },
    { 'MCP-Protocol-Version': '2025-11-25', 'Mcp-Session-Id': 's' },
  ],
  [{ method: 'initialize' }, {}],
])('%j is routed by %j', (message, expected) => {
  const { headers } = buildMcpStdioHttpRequest({ frame: JSON.stringify(message), state: SESSION, authorization: 'a' })
  expect(Object.fromEntries(Object.entries(headers).filter(([name]) => /^mcp/i.test(name)))).toEqual(expected)
})

test.each([
  [REQUEST, 202, '{}'],
  [REQUEST, 500, '{"id":8, "error":{}}', '{"id":8, "error":{}}'],
  [REQUEST, 401, '{"id":null, "error":{}}', '{"id":7,"error":{}}'],
  [REQUEST, 200, '{\r\n "result": "a\\nb"\n}\n', '{ "result": "a\\nb"}'],
  [REQUEST, 429, '{"error":"rate_limited"}', NO_ANSWER],
  [REQUEST, 503, '{"message":"a"}', NO_ANSWER],
  [REQUEST, 502, '<html>\n</html>', NO_ANSWER],
  [REQUEST, 200, '', NO_ANSWER],
  ['{"method":"a"}', 200, '', undefined],
  ['[{"id":1},{"id":2}]', 200, '[{"result":1},{"error":{}}]', '[{"result":1},{"error":{},"id":2}]'],
  [
    REQUEST,
    200,
    'id: 1\ndata:\n\ndata: {"method":"a"}\r\n\r\ndata: {"id":7,\ndata:"result":1}\n\n',
    '{"method":"a"}',
    '{"id":7,"result":1}',
  ],
  [REQUEST, 200, 'data: {"method":"a"}\n\ndata: {"id":7,"resu', '{"method":"a"}', NO_ANSWER],
  ['{"method":"a"}', 200, ': nothing\n\n', undefined],
])('%s answered with %i %j gives the client %j', async (frame, status, body, ...responseFrames) => {
  const type = /^[[{<]|^$/.test(body) ? 'application/json' : 'text/event-stream; charset=utf-8'
  const send = async () => ({ status, headers: { 'mcp-session-id': 's', 'content-type': type }, text: () => body })
  expect(await relayMcpStdioFrame({ frame, state: {}, authorization: 'a' }, send)).toEqual({
    state: SESSION,
    responseFrames,
    authorizationChanged: false,
  })
})

test('the decoder joins lines across chunks, whatever the byte at which they are cut', () => {
  const decoder = new McpStdioLineDecoder()
  const frames = [...Buffer.from('\uFEFFå😀\r\n\n \nlast')].flatMap(byte => decoder.push(Uint8Array.of(byte)).frames)
  expect([...frames, ...decoder.end().frames]).toEqual(['å😀', ' ', 'last'])
})

test.each([
  ['too long', Buffer.alloc(65_537, 'x')],
  ['not UTF-8', Buffer.from([0xc3])],
])('a line that is %s fails the decoder for good, unless it skips bad lines', (_, bad) => {
  const longest = 'x'.repeat(65_536)
  const chunk = Buffer.concat([Buffer.from(`${longest}\r\n`), bad, Buffer.from('\nnext\n')])
  const strict = new McpStdioLineDecoder()
  expect([strict.push(chunk), strict.push(Buffer.from('a\n'))]).toEqual(
    Array.from({ length: 2 }, () => ({ frames: [], overflow: true })),
  )
  expect(new McpStdioLineDecoder({ skipsBadLines: true }).push(chunk)).toEqual({
    frames: [longest, 'next'],
    overflow: true,
  })
})
