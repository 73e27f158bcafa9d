import { replaceEqualDeep, type QueryClient } from '@tanstack/react-query'
import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import type { ChatTurnPhase } from '@zenqo/contracts/chat/turn-request.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import type { AgentChatState, SendOptions } from '../chat-state.ts'
import { createGroupFillStorage, type GroupFillStorage } from '../group-fill/group-fill-storage.ts'
import { canonicalToTurns } from '../history/canonical-to-turns.ts'
import { createHistoryCache, type HistoryCache } from '../history/history-cache.ts'
import type { LocalToolHost } from '../local-tools/bridge.ts'
import { readChatDraft } from '../storage/drafts.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { createPendingTurnStore, type PendingInitialTurn, type PendingTurnStore } from '../storage/pending-turns.ts'
import { CHAT_ENDPOINT } from '../stream/routes.ts'
import type { TranscriptKeep } from '../transcript-store.ts'
import { isTurnRunning, latestMemberTurn, type AgentChatTurn } from '../turns.ts'
import { withoutRecoveredToolErrors } from '../turns/turn-list.ts'

export interface SessionOptions {
  scope: AccountScope
  /** Whether the lease on the workspace holds. */
  hasAccess(): boolean
  db: LocalDb | null
  queryClient: QueryClient
  keep: TranscriptKeep | null
  host: LocalToolHost
  /** Shared by all windows. */
  storage: KeyValueStore | null
  /** This window's own. */
  windowStorage: KeyValueStore | null
  reportError(error: Error, context: Record<string, unknown>): void
}

/** One run of work: a send, an open or a new chat. The next one supersedes it, and its late results are dropped. */
export interface Thread {
  controller: AbortController
  /** Aborts when the thread is stopped or superseded. A turn whose conversation the user leaves goes on. */
  signal: AbortSignal
  /** Whether it is the one on screen. */
  isCurrent(): boolean
}

export interface ActiveTurn {
  thread: Thread
  turnId: string
  /** The id of the question in the turn list. */
  userTurnId: string
  conversationId: string | null
  phase: ChatTurnPhase
  /** The server has the question, and has begun to answer it. */
  isAccepted: boolean
  /** The page has a part in it: it makes a read on this device, or settles a group's fill. */
  needsPage: boolean
  /** An earlier post of this turn may have reached the server. */
  isRepeated: boolean
  /** All that its conversation shows. */
  turns: readonly AgentChatTurn[]
  lastSend: SessionCore['lastSend']
  /** As it was stored last. It may have been dropped since. */
  checkpoint: PendingInitialTurn | null
}

export interface ConversationUpdate {
  conversationId: string
  at: number
}

type StateChange = Partial<Omit<AgentChatState, 'messages'>> & { turns?: readonly AgentChatTurn[] }

/** The state of one chat session. The files beside this one hold its actions. */
export class SessionCore {
  readonly options: SessionOptions
  readonly history: HistoryCache
  readonly checkpoints: PendingTurnStore
  readonly groupFills: GroupFillStorage

  state: AgentChatState
  /** All turns with all their parts. The state shows them without the tool errors that were made good. */
  turns: readonly AgentChatTurn[] = []
  /** The one on screen, and those that go on in the background because the user has left their conversations. */
  readonly runningTurns = new Set<ActiveTurn>()
  /** What this session last sent in the open conversation, for "Try again". */
  lastSend: { turnId: string; text: string; options: SendOptions } | null = null
  /**
   * The questions that are on screen but not in the history, because the server refused them. Each has the id of the
   * message that it was to replace, if any.
   */
  readonly refusedQuestions = new Map<string, string | undefined>()
  /**
   * The latest edit of each message, by its id. While that message still stands, the edit has failed, and its text may
   * have returned to the draft.
   */
  readonly sentEdits = new Map<string, string>()
  /** The refused question that has returned to the draft, until that is emptied. */
  returnedQuestion: AgentChatTurn | null = null
  /** The refused questions that wait below what is being typed. The first returns once the draft is empty. */
  waitingQuestions: readonly AgentChatTurn[] = []
  /** The turn that has just failed, if the server may have carried it out, because only its answer was lost. */
  lostTurn: ActiveTurn | null = null
  /** The interrupted turn that the user was told needs attention. */
  attentionTurnId: string | null = null

  /** A conversation is opening, even if a cached copy of it already shows. */
  isOpening = false
  isRefreshOwed = false
  /** The turn whose saved copy is being waited for. */
  settlingTurn: ActiveTurn | null = null
  lastNotedUpdate: ConversationUpdate | null = null
  lastPickUp: ConversationUpdate | null = null
  /** Resolves once the server has ended the turns that were given up. Until then it refuses the next question. */
  endingTurns: Promise<unknown> = Promise.resolve()

  #lifetime = new AbortController()
  #controller = new AbortController()
  readonly #listeners = new Set<() => void>()

  constructor(options: SessionOptions) {
    const { scope, storage, host } = options
    this.options = options
    this.history = createHistoryCache(options.queryClient, scope, options.keep)
    this.checkpoints = createPendingTurnStore(storage, scope.userId, CHAT_ENDPOINT, host.time.now)
    this.groupFills = createGroupFillStorage(options.db, scope, groupFillTurns => this.update({ groupFillTurns }))
    this.state = {
      conversationId: null,
      messages: [],
      status: 'idle',
      error: null,
      isHydrating: false,
      draft: this.storedDraft(null),
      workingSelection: null,
      extensionDeviceStatus: 'idle',
      groupFillTurns: {},
    }
  }

  get time() {
    return this.options.host.time
  }

  get isBusy(): boolean {
    return this.isOpening || isTurnRunning(this.state.status)
  }

  readonly subscribe = (listener: () => void): Stop => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  update({ turns = this.turns, ...change }: StateChange): void {
    const previous = this.state
    const messages = turns === this.turns ? previous.messages : withoutRecoveredToolErrors(turns)
    const next = { ...previous, ...change, messages }
    this.turns = turns
    if (Object.entries(next).every(([field, value]) => value === previous[field as keyof AgentChatState])) return
    this.state = next
    for (const listener of this.#listeners) listener()
  }

  /**
   * Turns that did not change keep their identity, so that a refresh renders only what is new. A question that has just
   * failed stays below, with its reason, if the history doesn't have it.
   */
  showHistory(messages: readonly CanonicalChatMessage[], change: StateChange = {}): void {
    const turns = canonicalToTurns(messages)
    // When the conversation changes, the turns on screen are still those of the one before.
    const last = change.conversationId ? undefined : this.turns.at(-1)
    const hasFailed = last && (this.refusedQuestions.has(last.id) || last.id === this.lostTurn?.userTurnId)
    const saved = latestMemberTurn(turns)
    // The same text can also be an earlier question's.
    const isSaved = saved?.text === last?.text && this.turns.every(({ id }) => id !== saved?.id)
    if (hasFailed && !isSaved) turns.push(last)
    this.update({ ...change, turns: replaceEqualDeep(this.turns, turns) })
  }

  /** How many of the turns are questions that the history has, or may get. */
  countQuestions(turns: readonly AgentChatTurn[] = this.turns): number {
    return turns.filter(({ id, role }) => role === 'user' && !this.refusedQuestions.has(id)).length
  }

  storedDraft(conversationId: string | null): string {
    return readChatDraft(this.options.scope.userId, conversationId, this.options.storage)
  }

  /** Makes a conversation the open one, with its own draft. */
  switchTo(conversationId: string | null): StateChange {
    return conversationId === this.state.conversationId
      ? {}
      : { conversationId, draft: this.storedDraft(conversationId) }
  }

  get isClosed(): boolean {
    return this.#lifetime.signal.aborted
  }

  open(): void {
    if (this.isClosed) this.#lifetime = new AbortController()
  }

  /** Ends also the turns that go on in the background. */
  close(): void {
    this.#lifetime.abort()
    this.beginThread()
  }

  /** The running turn that is on screen. */
  get activeTurn(): ActiveTurn | undefined {
    return [...this.runningTurns].find(({ thread }) => thread.isCurrent())
  }

  /** Its conversation is read again when it opens. */
  endTurn(turn: ActiveTurn): void {
    this.runningTurns.delete(turn)
    if (turn.conversationId) this.history.invalidate(turn.conversationId)
  }

  /** Supersedes what is on screen. A running turn goes on in the background, until its controller is given again. */
  beginThread(controller = new AbortController()): Thread {
    if (!this.activeTurn) this.abortThread()
    this.#controller = controller
    this.lostTurn = null
    this.isOpening = false
    this.settlingTurn = null
    return this.currentThread()
  }

  currentThread(): Thread {
    if (this.#controller.signal.aborted) this.#controller = new AbortController()
    return this.threadOf(this.#controller)
  }

  /** With a new controller, it begins in the background. */
  threadOf(controller: AbortController): Thread {
    const signal = AbortSignal.any([controller.signal, this.#lifetime.signal])
    return { controller, signal, isCurrent: () => !signal.aborted && controller === this.#controller }
  }

  abortThread(): void {
    this.#controller.abort()
  }
}
