import type { InviteEvent } from '@zenqo/contracts/chat/ask.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import { isRecord } from '@zenqo/local-db/display/read-fields.ts'
import type { RecipientChip } from '../compose-initial.ts'
import type { AskInvite } from '../compose-sessions.ts'
import { answerDeskAsk } from '../desk-asks.ts'
import { SERVER_UNREACHABLE } from '../sending/send-result.ts'
import { askPath } from '../server/paths.ts'
import { requestReply, textField } from '../server/reply.ts'

const INVITE_NOT_SENT = 'The invite was not sent. Please try again.'
const INVITE_CHANGED = 'This invite changed. Close it and open it again from the card.'
const UNKNOWN_GUEST = 'Check the addresses.'
const INVITE_CLOSED = 'This invite is no longer waiting.'

export interface InviteFields extends Pick<InviteEvent, 'title' | 'startIso' | 'endIso' | 'conference' | 'message'> {
  guests: readonly RecipientChip[]
  /** What is typed in the guests' field and names nobody yet. */
  typedGuest: string
  place: string
}

const changeOf = ({ title, startIso, endIso, guests, place, conference, message }: InviteFields) => ({
  title: title.trim(),
  startIso,
  endIso,
  guests: guests.map(({ email }) => email.trim().toLowerCase()),
  place: place.trim() || null,
  conference,
  message: message.trim(),
})

export const isInviteReady = ({ title, startIso, endIso }: InviteFields, now: number) =>
  title.trim() !== '' && Date.parse(endIso) > Date.parse(startIso) && Date.parse(startIso) > now

/** The edits of an ask's invitation, and the requests that save and answer it. `onEnd` closes its window. */
export function createInviteEditor({ askId, actionHash, nonce, event }: AskInvite, onEnd: () => void) {
  const first: InviteFields = {
    ...event,
    guests: event.guests.map(email => ({ email })),
    typedGuest: '',
    place: event.place ?? '',
  }
  const { getState, setState, subscribe } = createObservable({
    fields: first,
    busy: false,
    issue: null as string | null,
  })
  // An answer counts only for the version that the user saw; each save makes a new one.
  let version = { id: askId, actionHash, nonce }
  let saved = JSON.stringify(changeOf(first))

  const edit = (changes: Partial<InviteFields>) =>
    setState({ ...getState(), fields: { ...getState().fields, ...changes } })

  /** Each step returns its issue, or null. */
  async function save(): Promise<string | null> {
    // The user may go on typing while a save runs.
    for (;;) {
      const change = changeOf(getState().fields)
      if (JSON.stringify(change) === saved) return null
      const issue = await patch(change)
      if (issue) return issue
    }
  }

  async function patch(change: ReturnType<typeof changeOf>): Promise<string | null> {
    const body = { expected: { actionHash: version.actionHash }, ...change }
    const reply = await requestReply(`${askPath(askId)}/event`, { method: 'PATCH', body }).catch(() => null)
    if (!reply) return INVITE_NOT_SENT
    const { ask, code } = reply.body
    if (reply.ok && isRecord(ask) && typeof ask['actionHash'] === 'string' && typeof ask['nonce'] === 'string') {
      version = { id: askId, actionHash: ask['actionHash'], nonce: ask['nonce'] }
      saved = JSON.stringify(change)
      return null
    }
    if (code === 'ASK_CHANGED') return INVITE_CHANGED
    if (code === 'ASK_CLOSED' || code === 'ASK_EXPIRED') return INVITE_CLOSED
    return (code === 'VALIDATION' && textField(reply.body, 'message')) || INVITE_NOT_SENT
  }

  async function approve(): Promise<string | null> {
    const outcome = await answerDeskAsk(version, 'approve').catch(() => null)
    if (!outcome) return INVITE_NOT_SENT
    if (outcome.status !== 'failed') return null
    return outcome.code === 'ASK_CHANGED' ? INVITE_CHANGED : INVITE_NOT_SENT
  }

  async function decline(): Promise<string | null> {
    const outcome = await answerDeskAsk(version, 'not_now').catch(() => null)
    if (!outcome) return SERVER_UNREACHABLE
    return outcome.status === 'failed' ? INVITE_CLOSED : null
  }

  /** Returns whether the window has ended. */
  async function endAfter(step: () => Promise<string | null>): Promise<boolean> {
    if (getState().busy) return false
    setState({ ...getState(), busy: true, issue: null })
    const issue = await step()
    setState({ ...getState(), busy: false, issue })
    if (!issue) onEnd()
    return !issue
  }

  return {
    getState,
    subscribe,
    edit,
    /** The event keeps its length. */
    moveStart(start: Date) {
      const { startIso, endIso } = getState().fields
      const lengthMs = Math.max(0, Date.parse(endIso) - Date.parse(startIso) || 0)
      edit({ startIso: start.toISOString(), endIso: new Date(start.getTime() + lengthMs).toISOString() })
    },
    send: () =>
      endAfter(async () => (getState().fields.typedGuest.trim() ? UNKNOWN_GUEST : ((await save()) ?? approve()))),
    decline: () => endAfter(decline),
    keep: () => endAfter(save),
    /** Makes room for another window. Edits that can never be saved don't keep this one alive. */
    giveWay: () =>
      endAfter(async () => {
        const issue = await save()
        return issue === INVITE_CHANGED || issue === INVITE_CLOSED ? null : issue
      }),
  }
}
