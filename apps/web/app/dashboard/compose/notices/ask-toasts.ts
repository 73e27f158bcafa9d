import type { DeskAsk } from '@zenqo/contracts/chat/ask.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import { type askInvite, startIssue } from '../ask-drafts.ts'
import type { answerDeskAsk, AskDecision, AskOutcome, readDeskAsk, readOpenDeskAsks } from './desk-asks.ts'
import { deskAskView, settleAnswer, type SettledAsk, settleFromRead, type ShownAsk } from './ask-view.ts'

const DESK_ASK_POLL_MS = 5000
const WAKE_SLACK_MS = 20
const ASK_CHANGED = 'This changed since you saw it.'

export interface AskToastServices {
  time: Time
  readOpenDeskAsks: typeof readOpenDeskAsks
  readDeskAsk: typeof readDeskAsk
  answerDeskAsk: typeof answerDeskAsk
  askInvite: typeof askInvite
  /** Rejects, with a message for the user, when the server doesn't get the newest text. */
  saveAskDrafts(askId: string): Promise<void>
  refreshAskComposer(askId: string): void
  /** Whether the ask has a compose window, also one that is hidden while its send is held. */
  hasComposer(askId: string): boolean
  isPageVisible(): boolean
  isChatOnScreen(): boolean
}

export interface AskToastState {
  shown: ShownAsk | null
  busy: boolean
  /** Why the shown ask can't be approved as it is. */
  issue: string | null
}

/** Reads the open asks, chooses the one to show, and carries out the user's answer. */
export function createAskToasts(services: AskToastServices) {
  const { time } = services
  const view = createObservable<AskToastState>({ shown: null, busy: false, issue: null })
  let open: readonly DeskAsk[] = []
  let settled: SettledAsk | null = null
  let busy = false
  /** Why the last approval did nothing, while the ask is as it was then. */
  let refusal: { actionHash: string | null; issue: string } | null = null
  /**
   * Asks with a composer. Their edits may be newer than `open`, so an ask stays here until the list is read after its
   * composer has closed. One that has left the list stays until it tells what became of it.
   */
  const editedIds = new Set<string>()
  let reading: AbortController | undefined
  let wake: Timer | undefined

  function publish() {
    const now = time.now()
    const chatOnScreen = services.isChatOnScreen()
    for (const { id } of open) if (services.hasComposer(id)) editedIds.add(id)
    if (settled?.until && settled.until <= now) settled = null
    const shown = deskAskView({ asks: open, settled, now, chatOnScreen, editedIds })
    view.setState({
      shown,
      busy,
      issue: refusal && refusal.actionHash === shown?.ask.actionHash ? refusal.issue : null,
    })

    const deadlines = [settled?.until, shown?.ask.expiresAt, chatOnScreen ? null : shown?.ask.islandUntil]
    const next = Math.min(...deadlines.map(at => (at && at > now ? at : Infinity)))
    wake?.cancel()
    if (next < Infinity) wake = time.after(next - now + WAKE_SLACK_MS, publish)
  }

  async function refresh() {
    reading?.abort()
    reading = new AbortController()
    const { signal } = reading
    for (const id of editedIds) services.refreshAskComposer(id)
    // A failed read keeps the last list.
    const asks = await services.readOpenDeskAsks(signal).catch(() => null)
    if (signal.aborted) return
    if (asks) {
      open = asks
      for (const { id } of asks) editedIds.delete(id)
    }
    publish()
    const current = settled
    if (current && current.phase !== 'working') return
    // An ask that was approved in its composer can still fail, when its window is long gone.
    const followedId = current?.ask.id ?? [...editedIds].find(id => open.every(ask => ask.id !== id))
    if (!followedId) return
    const fresh = await services.readDeskAsk(followedId)
    if (signal.aborted || settled !== current) return
    if (fresh) editedIds.delete(followedId)
    // An approval without a response is not known to be carried out, and must not hide the other asks for good.
    const isLost = !fresh && asks && current?.ask.state === 'open'
    settled = isLost ? null : settleFromRead(current, fresh, time.now())
    publish()
  }

  /** When the response is lost the decision may still have been taken, so the ask itself says what happened. */
  async function decide(ask: DeskAsk, decision: AskDecision): Promise<AskOutcome> {
    const outcome = await services.answerDeskAsk(ask, decision).catch(() => null)
    if (outcome && (outcome.status !== 'failed' || outcome.code || outcome.ask)) return outcome
    const fresh = await services.readDeskAsk(ask.id)
    // It may be under way. The next reads will tell.
    if (!fresh && decision === 'approve') return { status: 'working', ask: null }
    const known = fresh === 'gone' ? null : fresh
    if (decision === 'not_now' && known?.state === 'dismissed') return { status: 'dismissed', ask: known }
    const wasApproved = known?.state === 'claimed' || known?.state === 'done'
    return { status: 'failed', code: null, ask: wasApproved ? known : null }
  }

  /** Returns why the ask can't be approved as it is, or null. */
  async function prepareApproval({ id, actionHash, face }: DeskAsk): Promise<typeof refusal> {
    if (face.canEditEvent) {
      const invite = await services.askInvite(id)
      const issue = invite && startIssue(invite.event, time.now())
      return issue ? { actionHash: invite.actionHash, issue } : null
    }
    return services.saveAskDrafts(id).then(
      () => null,
      error => ({ actionHash, issue: errorMessage(error) }),
    )
  }

  async function whileBusy(work: () => Promise<void>) {
    if (busy) return
    busy = true
    publish()
    await work()
    busy = false
    publish()
    await refresh()
  }

  return {
    getState: view.getState,
    subscribe: view.subscribe,
    refresh,
    /** Chooses again, after something outside the store has changed. */
    reconsider: publish,
    answer: (ask: DeskAsk, decision: AskDecision, kept = false) =>
      whileBusy(async () => {
        refusal = decision === 'approve' ? await prepareApproval(ask) : null
        if (refusal) return
        const outcome = await decide(ask, decision)
        const changed = outcome.status === 'failed' && outcome.ask?.state === 'open' ? outcome.ask : null
        if (changed) refusal = { actionHash: changed.actionHash, issue: ASK_CHANGED }
        settled = settleAnswer(ask, outcome, kept, time.now())
        open = open.flatMap(each => (each.id === ask.id ? (changed ?? []) : each))
      }),
    edit: (ask: DeskAsk, openWindow: (askId: string) => Promise<void>) =>
      whileBusy(async () => {
        // It fails when the ask has changed or closed, which the next read shows.
        await openWindow(ask.id).catch(() => {})
      }),
    /** Polls while something waits. Returns the function that stops all timers and reads. */
    start() {
      const poll = time.every(DESK_ASK_POLL_MS, () => {
        const isWaiting =
          settled?.phase === 'working' || editedIds.size > 0 || open.some(({ state }) => state === 'open')
        if (isWaiting && services.isPageVisible()) void refresh()
      })
      return () => {
        poll.cancel()
        wake?.cancel()
        reading?.abort()
      }
    },
  }
}
