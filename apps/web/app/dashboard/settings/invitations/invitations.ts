/*
 * Keeps the state of the invitations view and makes the calls that change it. A send or revocation
 * sets `busy`, makes its call, reloads the list and then clears `busy`. The reloaded list has the
 * last word when an answer was lost: it can turn an apparent failure into a success. The request
 * id of an unconfirmed send is remembered between calls, so that a repeat goes out under the same
 * id.
 */
import {
  memberInvitationSendSchema,
  memberInvitationSentSchema,
  memberInvitationSnapshotSchema,
  type MemberInvitation,
  type MemberInvitationSnapshot,
} from '@zenqo/contracts/member-invitations.ts'
import type { Timer } from '@zenqo/contracts/time.ts'
import { isRefusal } from '@zenqo/hooks/server/server-error.ts'
import { copyText } from '../store/copy-text.ts'
import { problemOf } from '../store/problem.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'

export const INVITATIONS_PATH = '/api/identity/invitations'
const LOAD_TIMEOUT_MS = 15_000
const SENT_ACK_MS = 1400

const COPY = {
  loadFailed: 'Invitations could not be loaded. Try again.',
  invalid: 'Enter a valid email address.',
  sendRefused: 'Delivery could not be confirmed. Try again.',
  sendUnconfirmed: 'Delivery could not be confirmed. Your address is still here; retry uses the same invitation.',
  sent: 'Sent',
  revokeRefused: 'This invitation could not be revoked.',
  revokeUnconfirmed: 'This invitation could not be revoked. Try again.',
  copied: 'Link copied',
  copyFailed: 'Copy is unavailable. Select and copy the link below.',
}

interface InvitationsState {
  snapshot: MemberInvitationSnapshot | null
  email: string
  error: string | null
  ack: string | null
  /** From the start of a send or revoke until the reload after it has finished. */
  busy: boolean
}

export function createInvitations({ call, lifetime, time }: StoreContext) {
  const { update, ...store } = createViewState<InvitationsState>({
    snapshot: null,
    email: '',
    error: null,
    ack: null,
    busy: false,
  })
  const nextLoadSignal = supersedingSignals(lifetime)
  /** The last send that the server did not confirm. Sending its address again reuses its request id. */
  let unfinished: { email: string; requestId: string } | null = null
  let ackTimer: Timer | undefined

  // Turns a failed call into `error` instead of throwing, so `send` and `revoke` go on to clear
  // `busy`. The old snapshot stays after a failure.
  async function load() {
    const signal = nextLoadSignal()
    try {
      const schema = memberInvitationSnapshotSchema
      update({ snapshot: await call(INVITATIONS_PATH, { signal, schema, timeoutMs: LOAD_TIMEOUT_MS }) })
    } catch (error) {
      // When the network is down the reload fails too, and must not hide why the send did.
      if (!signal.aborted) update({ error: store.getState().error ?? problemOf(error)?.message ?? COPY.loadFailed })
    }
  }

  async function send(address = store.getState().email, knownRequestId?: string) {
    if (store.getState().busy) return
    // Normalised before the comparison below, so another spelling in case or outer spaces still
    // finds the unfinished send.
    const email = address.trim().toLowerCase()
    // An id given by the caller comes first, then that of an unfinished send to the same address.
    // Any other address gets a new id.
    const requestId = knownRequestId ?? (unfinished?.email === email ? unfinished.requestId : crypto.randomUUID())
    const { data: body } = memberInvitationSendSchema.safeParse({ requestId, email })
    if (!body) return update({ error: COPY.invalid })
    // Set before the call, so the id is still known if the answer never arrives.
    unfinished = body
    update({ busy: true, error: null, ack: null })
    try {
      const { accepted } = await call(INVITATIONS_PATH, { body, signal: lifetime, schema: memberInvitationSentSchema })
      // If `accepted` is false, nothing is acknowledged yet and the list below decides.
      if (accepted) acknowledgeSend()
    } catch (error) {
      update({ error: isRefusal(error) ? (problemOf(error)?.message ?? COPY.sendRefused) : COPY.sendUnconfirmed })
    }
    await load()
    // If only the answer was lost, the reloaded list shows that the invitation was sent.
    const listed = find(invitation => invitation.requestId === requestId)
    // `unfinished` is null if the answer already confirmed the send, so it isn't acknowledged
    // twice. A listed invitation in another state doesn't count as sent.
    if (unfinished && (listed?.state === 'sent' || listed?.state === 'joined')) acknowledgeSend()
    update({ busy: false })
  }

  const find = (matches: (invitation: MemberInvitation) => boolean) =>
    store.getState().snapshot?.invitations.find(matches)

  function acknowledgeSend() {
    unfinished = null
    update({ ack: COPY.sent, email: '', error: null })
    // Without this, the timer of an earlier send could remove the new text before its 1400 ms are
    // over.
    ackTimer?.cancel()
    ackTimer = time.after(SENT_ACK_MS, () => update({ ack: null }))
  }

  async function revoke(invitationId: string) {
    if (store.getState().busy) return
    update({ busy: true, error: null })
    try {
      await call(INVITATIONS_PATH, { method: 'DELETE', body: { invitationId }, signal: lifetime })
      // Its request id may be the revoked invitation's.
      unfinished = null
    } catch (error) {
      // A refusal without a body counts as unconfirmed, like a lost connection.
      const wasAnswered = isRefusal(error) && error.body !== null
      update({ error: wasAnswered ? (problemOf(error)?.message ?? COPY.revokeRefused) : COPY.revokeUnconfirmed })
    }
    await load()
    // A missing row means the invitation is gone, even if the call reported an error. If the
    // reload failed, the old snapshot still has the row, and the error stays.
    if (!find(({ id }) => id === invitationId)) {
      unfinished = null
      update({ error: null })
    }
    update({ busy: false })
  }

  return {
    ...store,
    load,
    send,
    revoke,
    setEmail: (email: string) => update({ email }),
    refresh() {
      // `load` keeps an error that is already set and doesn't clear it on success, so the old one
      // has to go first.
      update({ error: null })
      return load()
    },
    copy: async (link: string) => update((await copyText(link)) ? { ack: COPY.copied } : { error: COPY.copyFailed }),
  }
}
export type Invitations = ReturnType<typeof createInvitations>
