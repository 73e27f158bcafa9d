import { COMPOSER, hasText, isTypingTarget } from './typing-target.ts'

/** Mails, replies and Home's question: people look things up, ask and note them in the middle of one. */
const TEXTS = `[data-thread-reader] ${COMPOSER} *, [data-compose-layout] *, main ${COMPOSER} textarea`
/** The focus on one means that the user has gone on to something else. */
const ROWS = 'main [data-interactive-row]'

/** Also notes, reminders and questions to Qiro, with the one written last at the front. */
let written: HTMLElement[] = []
/** The mail that was open beside that one. */
let readerThen: Element | null = null
const openReader = () =>
  [...document.querySelectorAll('[data-thread-reader]')].find(each => each.checkVisibility()) ?? null

function take(text: HTMLElement) {
  written = [text, ...written.filter(other => other !== text && other.isConnected)]
  readerThen = openReader()
}
globalThis.window?.addEventListener(
  'focusin',
  ({ target }) => {
    const element = target as HTMLElement
    // What opens above a card, such as a note, leads back.
    if (element.closest(ROWS) && !element.matches('[aria-haspopup]')) written = []
    else if (isTypingTarget(element) && element.closest(COMPOSER)) take(element)
  },
  true,
)

const isInSight = (text: HTMLElement) => text.checkVisibility() && !text.closest('[inert]')

/** The text that the user has left last in the middle. Its words must not go into another one. */
export const lastWritten = (): HTMLElement | undefined => written.find(isInSight)

/** The same, but only a mail or question, and no note that was made in the middle of it. */
export const halfWritten = (): HTMLElement | undefined => written.find(text => text.matches(TEXTS) && isInSight(text))

/**
 * The text to which a word belongs that is typed in no field, although the user has looked at something else since: the one
 * written last, but in a mail that was opened since its own half-written reply, or else the only text in sight. Among several
 * others the word could go to somebody else.
 */
export function openText(): HTMLElement | 'unclear' | null {
  // There it may be the next question.
  if (document.querySelector('main [data-conversation]')?.checkVisibility()) return null
  const last = lastWritten()
  const reader = openReader()
  if (last && hasText(last) && reader === readerThen) return last
  const texts = document.querySelectorAll<HTMLElement>(`${COMPOSER} :is([contenteditable=true], textarea)`)
  const open = [...texts].filter(text => isInSight(text) && hasText(text))
  return open.find(text => reader?.contains(text)) ?? (open.length > 1 ? 'unclear' : (open[0] ?? null))
}
