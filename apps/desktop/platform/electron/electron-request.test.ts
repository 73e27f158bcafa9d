/*
 * Checks how `sendRequest` ends when it is aborted or the connection breaks, before and after the
 * response arrives. Electron's `net.request` is replaced by an emitter, and a `PassThrough` plays
 * the response, so each test decides when the answer comes.
 */
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { Session } from 'electron'
import { expect, test, vi } from 'vitest'
import { sendRequest } from './electron-request.ts'

const request = vi.hoisted(() => vi.fn())
vi.mock('electron', () => ({ net: { request } }))

/** Like Electron's request: it closes as soon as it is sent, and an abort destroys its response with an error. */
function send() {
  const body = Object.assign(new PassThrough(), { statusCode: 200, statusMessage: 'OK', headers: {} })
  const outgoing = Object.assign(new EventEmitter(), {
    // Since `close` comes before any response, it can't be taken as the end of the request: an
    // abort must still work after it.
    end: () => outgoing.emit('close'),
    abort: vi.fn(() => body.destroy(new Error('net::ERR_ABORTED'))),
  })
  request.mockReturnValue(outgoing)
  const controller = new AbortController()
  const response = sendRequest({} as Session, {
    method: 'GET',
    url: 'https://a',
    headers: {},
    signal: controller.signal,
  })
  return { body, outgoing, controller, response, respond: () => outgoing.emit('response', body) }
}

test('an abort after the request was sent rejects it', async () => {
  const { body, outgoing, controller, response } = send()
  // No response was delivered here, so nobody else listens to the body, and the error from its
  // destruction would be uncaught.
  body.on('error', () => {})
  controller.abort('too late')
  await expect(response).rejects.toBe('too late')
  expect(outgoing.abort).toHaveBeenCalled()
})

test("an abort in the middle of the body ends its reading with the abort's reason", async () => {
  const { body, controller, response, respond } = send()
  respond()
  // The body is never ended, so the reading is still waiting when the abort comes.
  body.write('half')
  const reading = buffer((await response).body)
  controller.abort('stopped')
  // The caller gets the reason it gave, not the `net::ERR_ABORTED` that destroyed the body.
  await expect(reading).rejects.toBe('stopped')
})

test('a connection that breaks before the body is read fails the reading, and is not uncaught', async () => {
  const { body, response, respond } = send()
  respond()
  body.destroy(new Error('net::ERR_CONNECTION_RESET'))
  // By `close` the error has already been emitted, with no reader attached yet. The reading that
  // starts afterwards must still fail with it.
  await new Promise(resolve => body.once('close', resolve))
  await expect(buffer((await response).body)).rejects.toThrow('ERR_CONNECTION_RESET')
})
