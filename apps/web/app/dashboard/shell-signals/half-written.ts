import { COMPOSER, isTypingTarget } from './typing-target.ts'

/** Mails, replies and Home's question: people look things up, ask and note them in the middle of one. */
const TEXTS = `[data-thread-reader] ${COMPOSER} *, [data-compose-layout] *, main ${COMPOSER} textarea`
/** The focus on one means that the user has gone on to something else. */
const ROWS = 'main [data-interactive-row]'

let written: HTMLElement | null = null
/** Also a note or reminder. */
let last: HTMLElement | null = null
globalThis.window?.addEventListener(
  'focusin',
  ({ target }) => {
    const element = target as HTMLElement
    // What opens above a card, such as a note, leads back.
    if (element.closest(ROWS) && !element.matches('[aria-haspopup]')) written = last = null
    else if (isTypingTarget(element) && element.closest(COMPOSER)) {
      last = element
      if (element.matches(TEXTS)) written = element
    }
  },
  true,
)

const inSight = (text: HTMLElement | null) => (text?.checkVisibility() && !text.closest('[inert]') ? text : null)

/** The mail or question that the user has left in the middle, as long as it is in sight. */
export const halfWritten = (): HTMLElement | null => inSight(written)

/** The same, or the note in the middle of it that is still open. Its words must not go into the mail. */
export const lastWritten = (): HTMLElement | null => inSight(last) ?? halfWritten()
