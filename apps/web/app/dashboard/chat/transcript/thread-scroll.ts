import { UNSENT_ID_PREFIX } from './message-view.ts'

/** In CSS pixels. */
export const THREAD_SCROLL = {
  /** Between a pinned question and the top of the viewport. */
  pinInset: 8,
  /** A user who scrolls this close to the end follows it again. */
  endSlack: 32,
  /** More content than this below the viewport shows the "Latest" button. */
  latestAfter: 120,
}

/** "end" follows the end, "pinned" holds the newest question at the top, "free" stays where the user scrolled. */
type Mode = 'end' | 'pinned' | 'free'

export interface ThreadPosition {
  conversationId: string | null
  /** Grows by one with each send. */
  sendCount: number
}

export interface ThreadElements {
  container: HTMLElement
  /** Lets a question reach the top while its answer is still short. Null while the thread isn't shown. */
  spacer: HTMLElement | null
}

const spacerOf = ({ spacer }: ThreadElements) => spacer?.offsetHeight ?? 0
const QUESTIONS = `[data-thread-group=member]:not([data-chat-turn-id^=${UNSENT_ID_PREFIX}])`
const lastQuestion = ({ container }: ThreadElements) => [...container.querySelectorAll(QUESTIONS)].at(-1)
const topInViewport = ({ container }: ThreadElements, row: Element) =>
  row.getBoundingClientRect().top - container.getBoundingClientRect().top

function distanceFromEnd(elements: ThreadElements): number {
  const { scrollHeight, scrollTop, clientHeight } = elements.container
  return scrollHeight - spacerOf(elements) - scrollTop - clientHeight
}

function setSpacer({ spacer }: ThreadElements, height: number): void {
  if (spacer) spacer.style.height = `${height}px`
}

/** The scroll position of one transcript. It does nothing while the container is hidden. */
export function createThreadScroll(seen: ThreadPosition, onLatestChange: (showLatest: boolean) => void) {
  let mode: Mode = 'end'
  /** Tells our own scrolling from the user's, which would end the pin. */
  let expectedOffset: number | null = null
  let lastOffset = 0

  const refreshLatest = (elements: ThreadElements) =>
    onLatestChange(distanceFromEnd(elements) > THREAD_SCROLL.latestAfter)

  function scrollTo({ container }: ThreadElements, offset: number) {
    const reachable = Math.min(offset, container.scrollHeight - container.clientHeight)
    if (Math.abs(container.scrollTop - reachable) > 0.5) container.scrollTop = reachable
    // Also without a write: the browser reports its own clamping as a scroll.
    expectedOffset = lastOffset = container.scrollTop
  }

  /** Keeps a row `inset` pixels below the top of the viewport, with as much spacer as that takes. */
  function hold(elements: ThreadElements, row: Element, inset: number) {
    const { container } = elements
    setSpacer(elements, 0)
    const target = Math.max(0, topInViewport(elements, row) + container.scrollTop - inset)
    setSpacer(elements, Math.max(0, target + container.clientHeight - container.scrollHeight))
    scrollTo(elements, target)
  }

  function holdPosition(elements: ThreadElements) {
    // Looked up each time: while this transcript was hidden, another one may have sent questions.
    const question = mode === 'pinned' && lastQuestion(elements)
    if (question) return hold(elements, question, THREAD_SCROLL.pinInset)
    // The user has scrolled here: the first row stays where it is, and all others with it.
    const first = elements.container.querySelector('[data-thread-group]')
    if (first) hold(elements, first, topInViewport(elements, first))
    else setSpacer(elements, 0)
  }

  function settle(elements: ThreadElements) {
    if (elements.container.clientHeight === 0) return
    if (mode === 'end') {
      setSpacer(elements, 0)
      scrollTo(elements, Infinity)
    } else {
      holdPosition(elements)
    }
    refreshLatest(elements)
  }

  return {
    settle,
    afterRender(elements: ThreadElements, position: ThreadPosition) {
      const isOtherId = position.conversationId !== seen.conversationId
      // A new chat gets its id after its first question was pinned. That is no switch.
      const isFirstId = isOtherId && seen.conversationId === null && mode === 'pinned' && lastQuestion(elements)
      if (isOtherId && !isFirstId) {
        mode = 'end'
      } else if (position.sendCount > seen.sendCount) {
        mode = lastQuestion(elements) ? 'pinned' : 'end'
      }
      seen = position
      settle(elements)
    },
    handleScroll(elements: ThreadElements) {
      const { clientHeight, scrollHeight, scrollTop } = elements.container
      if (clientHeight === 0) return
      // Moved up and still at the bottom: the content shrank, and the browser reports that before the resize.
      const isClamped = scrollTop < lastOffset - 1 && scrollTop >= scrollHeight - clientHeight - 1
      lastOffset = scrollTop
      if (isClamped && mode === 'pinned') return settle(elements)
      const isOurs = expectedOffset !== null && Math.abs(scrollTop - expectedOffset) <= 1
      expectedOffset = null
      if (!isOurs) {
        const isAtEnd = spacerOf(elements) === 0 && distanceFromEnd(elements) <= THREAD_SCROLL.endSlack
        mode = isAtEnd ? 'end' : 'free'
      }
      refreshLatest(elements)
    },
    toLatest(elements: ThreadElements) {
      mode = 'end'
      settle(elements)
    },
  }
}
