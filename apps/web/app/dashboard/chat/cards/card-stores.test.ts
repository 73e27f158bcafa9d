/*
 * Drives the receipt, approval and booking stores through the real `createCardServer`, with only
 * the HTTP answers stubbed. A test lines up the answers, calls the store as a card's buttons
 * would, then compares the state and often the recorded requests. Most cases turn on what a card
 * may claim when an answer was lost, or when the transcript brings a newer part in the middle of a
 * request. The fake clock is shared by the whole file, and `follow` moves it.
 */
import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { describe, expect, test, vi } from 'vitest'
import { createActionApprovalStore } from './approvals/action-approval-store.ts'
import { createSendApprovalStore } from './approvals/send-approval-store.ts'
import { canUndo } from './calendar/booking-state.ts'
import { createBookingStore } from './calendar/booking-store.ts'
import { createCardServer, UNREACHABLE_COPY } from './card-server.ts'
import { createReceiptStore } from './receipts/receipt-store.ts'
import { approvalOf, draftOf, noConnection, receiptOf, refusal, stubServer, uuidOf } from './testing/fixtures.ts'

const time = createFakeTime()
const server = createCardServer(null, time)

/** Moves time until the polling ends. */
async function follow(store: { follow(signal: AbortSignal): Promise<void> }) {
  const polling = { hasEnded: false }
  // Not awaited here, since the polling can only go on while the loop below moves the clock.
  void store.follow(new AbortController().signal).then(() => (polling.hasEnded = true))
  while (!polling.hasEnded) {
    // One step is as long as the polling interval, so polls happen one by one and can be counted.
    await time.advance(1000)
    // A real timer, not the fake clock: it lets the promises of the current poll settle before
    // time moves again.
    await new Promise(resolve => setTimeout(resolve))
  }
}

describe('receipt', () => {
  // The columns are the answer, the error shown and the number of requests. A lost response costs
  // a second request, because the store then asks what became of the undo. Without the guard
  // against double clicks the counts would be higher.
  test.each([
    [noConnection, UNREACHABLE_COPY, 2],
    [() => refusal(409, { message: 'Too late.' }), 'Too late.', 1],
    [() => ({ ok: true }), 'Could not undo this change.', 1],
  ])('a failed undo keeps the receipt and says why; a double click sends once (%#)', async (respond, error, count) => {
    const requests = stubServer(respond())
    const receipt = receiptOf(['applied'])
    const store = createReceiptStore(receipt, server)
    // Both calls start before either has an answer, as in a double click.
    await Promise.all([store.undo({ scope: 'all' }), store.undo({ scope: 'all' })])
    expect(store.getState()).toEqual({ receipt, error, busy: false })
    expect(requests).toHaveLength(count)
  })

  // The undo can have worked although its response never came. The second answer brings an undone
  // receipt, so the card shows that and no error.
  test('an undo whose response was lost shows as undone', async () => {
    const receipt = receiptOf(['undone'], { status: 'undone' })
    stubServer(noConnection(), { ok: true, receipt })
    const store = createReceiptStore(receiptOf(['applied']), server)
    await store.undo({ scope: 'all' })
    expect(store.getState()).toEqual({ receipt, error: null, busy: false })
  })
})

describe('action approval', () => {
  const replacement = approvalOf({ approvalId: uuidOf(9) })
  // The server's answer decides, not the button pressed: a confirm can end as rejected. A refusal
  // that carries another approval swaps it in and shows the message as a notice rather than an
  // error. A plain `ok: false` leaves the approval pending, so that the user can try again.
  test.each([
    [() => ({ ok: true, resolved: 'rejected' }), { approval: { status: 'rejected' } }],
    [
      () => refusal(409, { approval: replacement, message: 'Changed.' }),
      { approval: replacement, notice: 'Changed.', error: null },
    ],
    [() => ({ ok: false }), { approval: { status: 'pending' }, error: 'Could not confirm this action.' }],
  ])('takes the outcome of a confirm (%#)', async (respond, state) => {
    stubServer(respond())
    const store = createActionApprovalStore(approvalOf({}), server)
    await store.decide('confirm')
    expect(store.getState()).toMatchObject(state)
  })

  // The receipt came with the answer to the confirm, and the approval in the history doesn't carry
  // it. Starting over from that part would lose it.
  test('keeps its receipt when the history reports the approval as confirmed', async () => {
    const receipt = receiptOf(['applied'])
    stubServer({ ok: true, receipt })
    const store = createActionApprovalStore(approvalOf({}), server)
    await store.decide('confirm')
    store.receive(approvalOf({ status: 'confirmed' }))
    expect(store.getState().receipt).toEqual(receipt)
    // An approval with another ID is a new decision, so the old receipt must not stay beside it.
    store.receive(replacement)
    expect(store.getState().receipt).toBeUndefined()
  })

  // The first confirm is refused with a replacement, and the second one confirms that replacement.
  // The history still speaks of the first approval, so its "rejected" must not cover the outcome
  // of the second.
  test('keeps what became of a replacement when the history reports the first approval as rejected', async () => {
    const receipt = receiptOf(['applied'])
    stubServer(refusal(409, { approval: replacement }), { ok: true, receipt })
    const store = createActionApprovalStore(approvalOf({}), server)
    await store.decide('confirm')
    await store.decide('confirm')
    store.receive(approvalOf({ status: 'rejected' }))
    expect(store.getState()).toMatchObject({ approval: { status: 'confirmed' }, receipt })
  })

  test.each([
    [noConnection, approvalOf({ status: 'confirmed' })],
    [() => ({ ok: true }), replacement],
  ])('a late response does not cover a newer approval from the transcript (%#)', async (respond, newer) => {
    stubServer(respond())
    const store = createActionApprovalStore(approvalOf({}), server)
    // Left unawaited, so that the newer approval arrives while the request is still running.
    const deciding = store.decide('confirm')
    store.receive(newer)
    await deciding
    expect(store.getState()).toMatchObject({ approval: newer, error: null })
  })

  // `retry` takes no argument, so the store has to remember which decision failed. Repeating a
  // confirm here would do the opposite of what the user chose.
  test('"Try again" after a failed decline declines again', async () => {
    const requests = stubServer(noConnection(), { ok: true })
    const store = createActionApprovalStore(approvalOf({}), server)
    await store.decide('reject')
    await store.retry()
    expect(requests.map(request => request.body)).toMatchObject([{ operation: 'reject' }, { operation: 'reject' }])
  })
})

describe('send approval', () => {
  const draft = draftOf()
  // The approval refers to revision 1 of the draft. Each call makes a fresh store, and `fields`
  // can override any of these defaults.
  const send = (fields: Partial<Approval> = {}) =>
    createSendApprovalStore(
      approvalOf({ action: 'send_email', draftRef: { draftId: draft.draftId, revision: 1 }, ...fields }),
      server,
    )

  test('after a hand-off fails past its decline, the next one does not decline again', async () => {
    // The answers in order: the decline is accepted, the hand-off brings revision 2 where the
    // approval names 1, and the next hand-off brings the matching draft.
    const requests = stubServer({ ok: true }, { handoff: { draft: draftOf({ revision: 2 }) } }, { handoff: { draft } })
    const [store, open] = [send(), vi.fn(async () => {})]
    await store.openInComposer(open)
    // The card shows the approval as pending again, although the server has already accepted the
    // decline.
    expect(store.getState()).toMatchObject({
      approval: { status: 'pending' },
      error: 'The draft changed. Reopen it before sending.',
    })
    await store.openInComposer(open)
    expect(open).toHaveBeenCalledExactlyOnceWith(draft)
    expect(store.getState()).toMatchObject({ approval: { status: 'rejected' }, error: null })
    // One POST for two attempts: the accepted decline is remembered, and only the hand-off is
    // repeated.
    expect(requests.filter(({ route }) => route === 'POST /api/chat/actions')).toHaveLength(1)
  })

  // The retry is refused in both cases, and the approval in the refusal tells them apart.
  // "rejected" means that the lost decline had worked, so the composer may open. "sent" means that
  // the email is already out, so it must stay closed.
  test.each([
    ['rejected', 1],
    ['sent', 0],
  ] as const)('after a lost decline, a retry that finds the approval %s opens %i composers', async (status, opened) => {
    stubServer(noConnection(), refusal(409, { approval: approvalOf({ status }) }), { handoff: { draft } })
    const [store, open] = [send(), vi.fn(async () => {})]
    await store.openInComposer(open)
    await store.openInComposer(open)
    expect(open).toHaveBeenCalledTimes(opened)
  })

  // Both operations begin with a decline, so both can meet a decision made elsewhere. The new
  // status says enough: the refusal's message is not shown as an error, and no hand-off follows.
  test.each(['decline', 'openInComposer'] as const)('%s shows what was decided on another device', async operation => {
    const requests = stubServer(refusal(409, { message: 'Already decided.', approval: approvalOf({ status: 'sent' }) }))
    const [store, open] = [send(), vi.fn(async () => {})]
    await store[operation](open)
    expect(store.getState()).toMatchObject({ approval: { status: 'sent' }, error: null })
    expect([requests.length, open.mock.calls]).toEqual([1, []])
  })

  // The two requests are the accepted decline and the lost hand-off. "Not now" only has to show
  // what the server already knows.
  test('after a failed hand-off, "Not now" needs no request', async () => {
    const requests = stubServer({ ok: true }, noConnection())
    const store = send()
    await store.openInComposer(async () => {})
    await store.decline()
    expect([store.getState().approval.status, requests.length]).toEqual(['rejected', 2])
  })

  // The single request is the decline. Unless it is accepted, the hand-off isn't even asked for,
  // which keeps a live approval and an open composer from offering the same email twice.
  test.each([
    [() => ({ ok: false }), 'This approval changed. Your draft is still here.'],
    [noConnection, UNREACHABLE_COPY],
  ])('no composer opens unless the approval was withdrawn (%#)', async (respond, error) => {
    const requests = stubServer(respond())
    const store = send()
    await store.openInComposer(async () => {})
    expect([store.getState().error, requests.length]).toEqual([error, 1])
  })

  // The columns are the reported status, the status shown, the error and the number of polls. A
  // lost answer uses up a poll without ending the polling, so a final status in the second answer
  // gives 2. "queued" is never final and runs to the limit of 30.
  test.each([
    ['queued', 'queued', null, 30],
    ['cancelled', 'rejected', null, 2],
    ['failed', 'failed', 'Email delivery failed.', 2],
  ])('follows a scheduled send that is %s', async (reported, status, error, polls) => {
    // Two answers serve up to 30 requests, because the stub goes on repeating the last one.
    const requests = stubServer(noConnection(), { status: reported })
    const store = send({ status: 'queued', scheduledEmailId: uuidOf(5) })
    await follow(store)
    expect(store.getState()).toMatchObject({ approval: { status }, error })
    expect(requests).toHaveLength(polls)
  })
})

describe('booking', () => {
  const pending = approvalOf({ action: 'block_time', operationKind: 'calendar' })
  const queued: Approval = { ...pending, status: 'queued', operationId: uuidOf(6) }
  // `state` tells how the operation ended and `outcome` what its receipt says. They are set
  // separately, so that a test can make them disagree.
  const ended = (outcome: string, state = 'completed') => ({
    terminal: true,
    state,
    receipt: { outcome, title: 'Focus' },
  })

  test('is confirmed, followed and undone, whatever copies of its part arrive', async () => {
    const started = (n: number) => ({ operationId: uuidOf(n) })
    // One answer for each step: the confirm starts operation 6, which ends as booked, then the
    // undo starts operation 7, which ends as cancelled.
    const requests = stubServer(started(6), ended('booked'), started(7), ended('cancelled'))
    const store = createBookingStore(pending, server)
    await store.decide('confirm')
    // An equal copy of the old pending part is no news and must not take back the confirm.
    store.receive(structuredClone(pending))
    await follow(store)
    // This part does differ, but it is about the same operation, so the booking must remain
    // undoable.
    store.receive({ ...queued, status: 'sent' })
    expect(canUndo(store.getState())).toBe(true)
    await store.undo()
    await follow(store)
    expect([store.getState().undo, canUndo(store.getState())]).toEqual(['undone', false])
    // The last poll has to ask about the undo's operation, 7, and not the booking's, 6.
    expect(requests.at(-1)?.route).toBe(`GET /api/chat/actions/operation-status/${uuidOf(7)}`)
  })

  // After a lost response, a 500 or a 408 the server may still have acted, and a success without
  // an operation ID leaves nothing to follow. A second confirm could then book twice. Only the 409
  // is a sure refusal, so only there does the approval return to pending.
  test.each([
    [noConnection, 'indeterminate'],
    [() => refusal(500), 'indeterminate'],
    [() => refusal(408), 'indeterminate'],
    [() => ({ ok: true }), 'indeterminate'],
    [() => refusal(409), 'pending'],
  ])('offers its button again only when the confirm surely failed (%#)', async (respond, status) => {
    stubServer(respond())
    const store = createBookingStore(pending, server)
    await store.decide('confirm')
    expect(store.getState()).toMatchObject({ approval: { status }, error: expect.any(String) })
  })

  // The refusal reports the very status the user asked for, so its message would only confuse.
  test('a decline that was lost and is repeated ends without an error', async () => {
    stubServer(noConnection(), refusal(409, { approval: { ...pending, status: 'rejected' }, message: 'Decided.' }))
    const store = createBookingStore(pending, server)
    await store.decide('reject')
    await store.decide('reject')
    expect(store.getState()).toMatchObject({ approval: { status: 'rejected' }, error: null })
  })

  // Undo needs a booking that surely exists. The rows cover an unclear failure, a failed state
  // that outweighs a "booked" receipt, a booking already undone, and an operation that doesn't end
  // before the polling gives up.
  test.each([
    [ended('failed'), { receipt: { outcome: 'unresolved' }, approval: { status: 'indeterminate' } }],
    [ended('booked', 'failed'), { receipt: { outcome: 'failed' }, approval: { status: 'failed' } }],
    [{ ...ended('booked'), undo: { ...ended('cancelled'), operationId: 'u' } }, { undo: 'undone' }],
    [{ terminal: false, state: 'running' }, { error: 'Still waiting for your calendar. Check again.' }],
  ])('offers no Undo for an operation that is not in effect (%#)', async (status, state) => {
    stubServer(status)
    const store = createBookingStore(queued, server)
    await follow(store)
    expect(store.getState()).toMatchObject({ ...state, isFollowing: false })
    expect(canUndo(store.getState())).toBe(false)
  })

  // A part that is still pending knows nothing of the confirm, so the answer counts. A queued part
  // or another approval is newer knowledge, which a late answer must not cover.
  test.each([
    ['keeps', 'still pending', { ...pending, title: 'Read again' }, 'indeterminate'],
    ['drops', 'already queued', queued, 'queued'],
    ['drops', 'another one', { ...pending, approvalId: uuidOf(9) }, 'pending'],
  ])('%s the answer to a confirm when the transcript brings the approval as %s', async (_, __, newer, status) => {
    // A 500 leaves the outcome unknown, so "indeterminate" in the last column shows that the
    // answer was kept.
    stubServer(refusal(500))
    const store = createBookingStore(pending, server)
    const deciding = store.decide('confirm')
    store.receive(newer)
    await deciding
    expect(store.getState()).toMatchObject({ approval: { status }, busy: false })
  })
})
