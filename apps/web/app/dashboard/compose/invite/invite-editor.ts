import type { InviteEvent } from '@zenqo/contracts/chat/ask.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { isRecord } from '@zenqo/contracts/json.ts'
import { askInvite, startIssue } from '../ask-drafts.ts'
import type { RecipientChip } from '../core/compose-initial.ts'
import type { AskInvite } from '../compose-sessions.ts'
import { answerDeskAsk, readDeskAsk } from '../notices/desk-asks.ts'
import { SERVER_UNREACHABLE } from '../sending/send-result.ts'
import { askPath } from '../server/paths.ts'
import { requestReply, textField } from '../server/reply.ts'

const INVITE_NOT_SENT = 'The invite was not sent. Please try again.'
const INVITE_CHANGED = 'This invite changed. Close it and open it again from the card.'
const INVITE_CLOSED = 'This invite is no longer waiting.'
const UNKNOWN_GUEST = 'Check the addresses.'
const isOver = (issue: string | null) => issue === INVITE_CHANGED || issue === INVITE_CLOSED

/** A longer event probably has only one of its times on the right day yet. */
const MAX_USUAL_LENGTH_MS = 12 * 60 * 60_000
const isUsualLength = (lengthMs: number) => lengthMs > 0 && lengthMs < MAX_USUAL_LENGTH_MS

export interface InviteFields extends Pick<InviteEvent, 'title' | 'startIso' | 'endIso' | 'conference' | 'message'> {
  guests: readonly RecipientChip[]
  /** What is typed in the guests' field and names nobody yet. */
  typedGuest: string
  place: string
  /** Whether the field's text can be read. Until it can, the former time is kept, but not sent. */
  hasStart: boolean
  hasEnd: boolean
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

const fieldsOf = (event: InviteEvent): InviteFields => ({
  ...event,
  guests: event.guests.map(email => ({ email })),
  typedGuest: '',
  place: event.place ?? '',
  hasStart: true,
  hasEnd: true,
})

function unreadTime({ hasStart, hasEnd }: InviteFields) {
  if (!hasStart) return 'Check when it starts.'
  return hasEnd ? null : 'Check when it ends.'
}

/** What is missing before the invite can be sent, or null. */
export function inviteObstacle(fields: InviteFields, now: number) {
  const { title, startIso, endIso } = fields
  if (!title.trim()) return 'Add a title.'
  const issue = unreadTime(fields) ?? startIssue(fields, now)
  if (issue) return issue
  return Date.parse(endIso) > Date.parse(startIso) ? null : 'The end must be after the start.'
}

/** The edits of an ask's invitation, and the requests that save and answer it. `onEnd` closes its window. */
export function createInviteEditor({ askId, actionHash, nonce, event }: AskInvite, onEnd: () => void, time: Time) {
  const first = fieldsOf(event)
  const { getState, setState, subscribe } = createObservable({
    fields: first,
    busy: false,
    /** While the invite is approved, it can't change any more. */
    isClosed: false,
    issue: null as string | null,
  })
  // An answer counts only for the version that the user saw; each save makes a new one.
  let version = { id: askId, actionHash, nonce }
  let saved = JSON.stringify(changeOf(first))
  /**
   * The fields as they were when the end was typed. Each key in the field of the start moves both times, and counts
   * from these until the user leaves that field.
   */
  let withTypedEnd: InviteFields | null = null
  /** Changes whose save may have worked, though its response was lost. */
  const posted = new Set<string>()

  function edit(changes: Partial<InviteFields>) {
    const state = getState()
    if (state.isClosed) return
    // A reported obstacle disappears at the next edit.
    const issue = state.issue === inviteObstacle(state.fields, time.now()) ? null : state.issue
    const fields = { ...state.fields, ...changes }
    if (changes.endIso && !changes.startIso) {
      withTypedEnd = fields
      // The end's day follows the start's. While the start can't be read, that is still the former day, so the end is
      // asked for again.
      fields.hasEnd &&= fields.hasStart
    }
    setState({ ...state, fields, issue })
  }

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

  const unreadGuest = () => (getState().fields.typedGuest.trim() ? UNKNOWN_GUEST : null)
  /** The card would send the invite with the former time in place of one that can't be read, or without the guest. */
  const saveIfReadable = async () => unreadTime(getState().fields) ?? unreadGuest() ?? (await save())

  async function patch(change: ReturnType<typeof changeOf>, keepalive = false): Promise<string | null> {
    const body = { expected: { actionHash: version.actionHash }, ...change }
    posted.add(JSON.stringify(change))
    const request = { method: 'PATCH', body, keepalive } as const
    const reply = await requestReply(`${askPath(askId)}/event`, request).catch(() => null)
    if (!reply) return INVITE_NOT_SENT
    const { ask, code } = reply.body
    if (reply.ok && isRecord(ask) && typeof ask['actionHash'] === 'string' && typeof ask['nonce'] === 'string') {
      version = { id: askId, actionHash: ask['actionHash'], nonce: ask['nonce'] }
      saved = JSON.stringify(change)
      return null
    }
    if (code === 'ASK_CHANGED') return takeOwnChange()
    if (code === 'ASK_CLOSED' || code === 'ASK_EXPIRED') return INVITE_CLOSED
    return (code === 'VALIDATION' && textField(reply.body, 'message')) || INVITE_NOT_SENT
  }

  /** Goes on from the newest version if a save of this editor has made it, whose response was lost. */
  async function takeOwnChange(): Promise<string | null> {
    const newest = await askInvite(askId)
    if (!newest) return INVITE_NOT_SENT
    const found = JSON.stringify(changeOf(fieldsOf(newest.event)))
    if (!posted.has(found)) return INVITE_CHANGED
    version = { id: askId, actionHash: newest.actionHash, nonce: newest.nonce }
    saved = found
    return null
  }

  async function approve(): Promise<string | null> {
    setState({ ...getState(), isClosed: true })
    const outcome = await answerDeskAsk(version, 'approve').catch(() => null)
    if (outcome && outcome.status !== 'failed') return null
    if (outcome?.code === 'ASK_CHANGED') return INVITE_CHANGED
    // The response to this or to an earlier try may have been lost after the invite had gone out.
    const ask = outcome?.ask ?? (await readDeskAsk(askId))
    if (!ask) return SERVER_UNREACHABLE
    if (ask === 'gone') return INVITE_CLOSED
    if (ask.state === 'claimed' || ask.state === 'done') return null
    return ask.state === 'open' ? INVITE_NOT_SENT : INVITE_CLOSED
  }

  async function decline(): Promise<string | null> {
    const outcome = await answerDeskAsk(version, 'not_now').catch(() => null)
    if (!outcome) return SERVER_UNREACHABLE
    return outcome.status === 'failed' ? INVITE_CLOSED : null
  }

  /** Returns whether the window has ended. With `canGiveUp`, edits that can never be saved don't keep it open. */
  async function endAfter(step: () => Promise<string | null>, canGiveUp = false): Promise<boolean> {
    if (getState().busy) return false
    setState({ ...getState(), busy: true, issue: null })
    const issue = await step()
    const hasEnded = !issue || (canGiveUp && isOver(issue))
    setState({ ...getState(), busy: false, isClosed: false, issue })
    if (hasEnded) onEnd()
    return hasEnded
  }
  const wasToldOver = () => isOver(getState().issue)

  return {
    getState,
    subscribe,
    edit,
    /** The event keeps its length, unless its end was typed first and the start follows it to its day. */
    moveStart(start: Date, hasStart = true) {
      const { startIso, endIso } = withTypedEnd ?? getState().fields
      const lengthMs = Math.max(0, Date.parse(endIso) - Date.parse(startIso) || 0)
      const lengthToSameEndMs = Date.parse(endIso) - start.getTime()
      const keepsEnd = withTypedEnd && !isUsualLength(lengthMs) && isUsualLength(lengthToSameEndMs)
      const endMs = start.getTime() + (keepsEnd ? lengthToSameEndMs : lengthMs)
      edit({ startIso: start.toISOString(), endIso: new Date(endMs).toISOString(), hasStart })
    },
    leaveStart() {
      withTypedEnd = null
    },
    send() {
      const { fields } = getState()
      const issue = inviteObstacle(fields, time.now()) ?? unreadGuest()
      return endAfter(async () => issue ?? (await save()) ?? approve())
    },
    decline: () => endAfter(decline, wasToldOver()),
    keep: () => endAfter(saveIfReadable, wasToldOver()),
    /** Makes room for another window. */
    giveWay: () => endAfter(saveIfReadable, true),
    /** Saves before the user signs out, after which nothing more can be saved. Returns whether that can go on. */
    async prepareDeparture(): Promise<boolean> {
      const issue = await saveIfReadable()
      if (issue) setState({ ...getState(), issue })
      return !issue || isOver(issue)
    },
    /** Saves as the page is left, since its next toast would otherwise send the invite as it was. */
    leave() {
      const change = changeOf(getState().fields)
      if (JSON.stringify(change) !== saved) void patch(change, true)
    },
  }
}
