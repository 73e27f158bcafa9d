import { COMPOSER, hasText, isTypingTarget, TIME_FIELD } from './typing-target.ts'

/** Mails, replies and Home's question: people look things up, ask and note them in the middle of one. */
const QUESTION = 'main [data-composer=question] *'
const READER = '[data-thread-reader]'
const TEXTS = `${READER} ${COMPOSER} *, [data-compose-layout] *, ${QUESTION}`
/** The focus on one means that the user has gone on to something else. */
const ROWS = 'main [data-interactive-row]'

/** The mail written last, behind the notes, reminders and questions to Qiro that were made in the middle of it. */
let written: HTMLElement[] = []
/** Those that are mails. One that is hidden has no place any more by which to tell. */
const mails = new WeakSet<Element>()
/** The mail that was open beside each of them. */
const openMails = new WeakMap<Element, string | null>()
const openMail = () =>
  [...document.querySelectorAll<HTMLElement>(READER)].find(each => each.checkVisibility())?.dataset['threadReader'] ??
  null

function take(target: EventTarget | null) {
  const text = target as HTMLElement
  // A composer's file picker is hidden, and has an `input` event too.
  if (!isTypingTarget(text) || text.matches(TIME_FIELD) || !text.closest(COMPOSER) || !isInSight(text)) return
  // In the middle of a mail a note or a question is written, but not another mail. The mail's page may be hidden meanwhile.
  const others = written.filter(other => other !== text && (other.isConnected || mails.has(other)))
  if (text.matches(TEXTS)) mails.add(text)
  // A question on Home is asked in the middle of a mail as well.
  written = mails.has(text) && !text.matches(QUESTION) ? [text] : [text, ...others]
  openMails.set(text, openMail())
}

/** Whether the Tab key is down. An empty text to which it leads from elsewhere is none that the user writes. */
let isWalking = false
const listen = <Type extends keyof WindowEventMap>(type: Type, handle: (event: WindowEventMap[Type]) => void) =>
  globalThis.window?.addEventListener(type, handle, true)
listen('keydown', ({ key }) => (isWalking = key === 'Tab'))
listen('keyup', () => (isWalking = false))
listen('input', ({ target }) => take(target))
listen('focusin', ({ target }) => {
  const element = target as HTMLElement
  // What opens above a card, such as a note, leads back.
  if (element.closest(ROWS) && !element.matches('[aria-haspopup]')) written = []
  else if (!isWalking || hasText(element) || written[0]?.closest(COMPOSER)?.contains(element)) take(target)
})

const isInSight = (text: HTMLElement) => text.checkVisibility() && !text.closest('[inert]')

/** The text that the user has left last in the middle. Its words must not go into another one. */
export const lastWritten = (): HTMLElement | undefined => written.find(isInSight)

/** The same, but only a mail or question, and no note that was made in the middle of it. */
export const halfWritten = (): HTMLElement | undefined => written.find(text => mails.has(text) && isInSight(text))

/**
 * The text to which a word belongs that is typed in no field, although the user has looked at something else since: the one
 * written last, unless another mail was opened since. Among other texts the word could go to somebody else.
 */
export function openText(): HTMLElement | 'unclear' | null {
  // There it may be the next question.
  if (document.querySelector('main [data-conversation]')?.checkVisibility()) return null
  const last = lastWritten()
  const mail = openMail()
  // Among the reminders it may be the next one, for which only one of the tabs has a field.
  const isForReminder = last && mails.has(last) && location.pathname === '/dashboard/reminders'
  if (last && hasText(last) && !isForReminder && (!mail || mail === openMails.get(last))) return last
  const texts = document.querySelectorAll<HTMLElement>(`${COMPOSER} :is([contenteditable=true], textarea)`)
  const [text, other] = [...texts].filter(each => isInSight(each) && hasText(each))
  if (!text) return null
  // The answer to the open mail is another element each time that this is opened.
  return !other && text.closest(READER) ? text : 'unclear'
}
