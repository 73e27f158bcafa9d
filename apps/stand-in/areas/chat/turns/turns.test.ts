/*
 * Drives the chat routes over HTTP against a test server and checks what the history holds
 * afterwards. `post` gives back the bare response, so that a test can look at the status and
 * headers, or act while the turn still runs, before it reads the stream; `ask` serves where only
 * the outcome counts. The turn id in a body ties the cases together: the same body sent twice
 * names the same turn, which is how repeats, stops and edits are told from new questions.
 */
import { expect, test, vi } from 'vitest'
import { serveForTests } from '../../../testing/test-server.ts'
import { chatWith, readStream, turnBody } from '../../../testing/chat-client.ts'

const server = serveForTests()
const { ask, history, json } = chatWith(server)
const post = (body: object) => server.asUser('POST /api/chat', body)
const contentsOf = async (id: string) => (await history(id)).messages.map(message => message.content)

test('a turn runs once: a repeat gets 202 while it runs, and then the saved answer', async () => {
  const body = turnBody('Remind me to run once')
  // The two requests race and either may win, so they are sorted by status: the 200 with the
  // stream comes first, the 202 second.
  const responses = await Promise.all([post(body), post(body)])
  const [first, second] = responses.toSorted((a, b) => a.status - b.status)
  expect([first!.status, second!.status, second!.headers.get('retry-after')]).toEqual([200, 202, '1'])

  // The stream has to be read to its end before the third post, since a repeat during the run
  // would get a 202 and no answer to compare.
  const streamed = await readStream(first!)
  const replayed = await readStream(await post(body))
  expect(replayed).toMatchObject({ text: streamed.text, outputs: streamed.outputs, isWhole: true })
  const { messages } = await history(streamed.conversationId)
  expect(messages).toMatchObject([
    { content: 'Remind me to run once' },
    { id: streamed.chunks[0]!.messageId, content: streamed.text },
  ])
  expect(messages[0]).not.toHaveProperty('turn')
  // One row shows that no repeat carried out the reminder again. PostgreSQL allows a SELECT
  // without columns, which still returns a row for each match.
  expect(await server.query(`SELECT FROM tasks WHERE title = 'Run once'`)).toHaveLength(1)
})

test('a turn goes on when its connection is cut', async () => {
  // The fault has to be set before the post that it is to hit. It holds for one request and cuts
  // that one after three events.
  await server.call('PUT /stand-in/faults', [{ path: '/api/chat', times: 1, cutAfterEvents: 3 }])
  const response = await post(turnBody('How many people do I know?'))
  const id = response.headers.get('x-conversation-id')!
  await expect(response.text()).rejects.toThrow('terminated')
  // With the stream gone, the test can only poll the history. Until the answer is saved, index 1
  // holds something else or nothing, and the check is tried again for up to five seconds.
  await vi.waitFor(async () => expect((await contentsOf(id))[1]).toBe('You know 200 people.'), 5000)
})

test('a running turn keeps others out of its conversation, and a stopped one is never run again', async () => {
  const body = turnBody('show endless')
  const response = await post(body)
  const conversationId = response.headers.get('x-conversation-id')!
  expect(await json('POST /api/chat', turnBody('Hello', { conversationId }))).toMatchObject({
    http: 409,
    reason: 'busy',
  })
  expect((await history(conversationId)).messages).toMatchObject([{ turn: { state: 'running' } }])

  expect(await json('POST /api/chat/turns/stop', { turnId: body.turnId, reason: 'stopped' })).toMatchObject({
    http: 200,
  })
  // The body is left unread until the stop has gone through, so the stream that began with a 200
  // can only report the stop as its last chunk.
  const { chunks, text } = await readStream(response)
  expect(chunks.at(-1)).toMatchObject({ type: 'error' })
  const [question, answer] = (await history(conversationId)).messages
  // A turn that is stopped before it says anything has no assistant message, so a missing answer
  // counts as empty text.
  expect([question?.turn, answer?.content ?? '']).toEqual([{ state: 'stopped', reason: 'stopped' }, text])
  expect(await json('POST /api/chat', body)).toMatchObject({ http: 409, reason: 'stopped' })
  expect(await json('POST /api/chat/turns/stop', { turnId: crypto.randomUUID(), reason: 'stopped' })).toMatchObject({
    http: 404,
  })
})

test('an edit removes the edited question and what follows, and the old turn stays gone', async () => {
  const { conversationId } = await ask('How many people do I know?')
  const edited = turnBody('How many people do I know at Nowhere?', { conversationId })
  await readStream(await post(edited))
  // Despite its name, `truncateAfterMessageId` also removes the message it names: the Nowhere
  // question goes together with its answer.
  await ask('How many people do I know in Atlantis?', { conversationId, truncateAfterMessageId: edited.turnId })
  expect((await contentsOf(conversationId)).slice(1)).toEqual([
    'You know 200 people.',
    'How many people do I know in Atlantis?',
    'You know nobody in Atlantis.',
  ])
  // An old turn could come back in two ways, by a repeat of its own body or by an edit that points
  // at it. Both are refused.
  for (const body of [edited, turnBody('Again', { conversationId, truncateAfterMessageId: edited.turnId })]) {
    expect(await json('POST /api/chat', body)).toMatchObject({ http: 409, reason: 'changed_elsewhere' })
  }
})

test('a conversation can be found, renamed and deleted, and the texting thread is kept out of the list', async () => {
  const { conversationId: id } = await ask('How many people do I know in Zanzibar?')
  expect((await json('GET /api/chat/search?q=zanzib')).results).toMatchObject([
    { conversationId: id, snippet: 'You know nobody in Zanzibar.' },
  ])
  // The query decodes to `%%`. As LIKE wildcards it would match every text, so an empty result
  // shows that it is taken literally.
  expect((await json('GET /api/chat/search?q=%25%25')).results).toEqual([])
  await json(`PATCH /api/chat/${id}`, { title: ' Islands ' })
  const [list, thread] = [await json('GET /api/chat/conversations?limit=100'), await json('GET /api/chat/qiro-thread')]
  expect(list.conversations[0]).toMatchObject({ id, title: 'Islands' })
  expect(list.excludedIds).toEqual([thread.conversationId])
  expect(list.conversations).not.toContainEqual(expect.objectContaining({ id: thread.conversationId }))

  await json(`DELETE /api/chat/${id}`)
  // An id that isn't a UUID gets the same 404 as a deleted one, not a server error.
  for (const gone of [id, 'no-uuid']) expect(await json(`GET /api/chat/${gone}`)).toMatchObject({ http: 404 })
  expect(await json('POST /api/chat', turnBody('Hello', { conversationId: id }))).toMatchObject({ http: 404 })
})

test('a voice message is heard as the words that were set, and keeps its bytes', async () => {
  async function upload() {
    const form = new FormData()
    form.set('file', new File(['sound'], 'voice.webm', { type: 'audio/webm' }))
    form.set('durationMs', '1500')
    form.set('peaks', '[1,2]')
    return (
      await fetch(`${server.origin}/api/qiro/inputs`, { method: 'POST', body: form, headers: server.userHeaders() })
    ).json()
  }
  // This upload comes before any speech is set, so it has no words. The upload itself succeeds;
  // the refusal comes once a turn uses it without text.
  const silent = await upload()
  expect(await json('POST /api/chat', turnBody('', { inputIds: [silent.input.id] }))).toMatchObject({
    http: 422,
    reason: 'audio_no_speech',
  })

  await server.call('PUT /stand-in/speech', 'How many people do I know?')
  const { input, transcript } = await upload()
  // The duration is sent as 1500 milliseconds in a form field and comes back as 1.5 seconds.
  const { conversationId } = await ask(transcript, { inputIds: [input.id] })
  expect((await history(conversationId)).messages[0]?.inputs).toMatchObject([
    { voiceMessage: true, peaks: [1, 2], durationSeconds: 1.5 },
  ])
  expect(await (await server.asUser(`GET /api/qiro/computer/files/${input.fileId}`)).text()).toBe('sound')
})
