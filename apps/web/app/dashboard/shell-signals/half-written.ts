import { COMPOSER, isTypingTarget } from './typing-target.ts'

/** Mails, replies and Home's question: people look things up, ask and note them in the middle of one. */
const TEXTS = `[data-thread-reader] ${COMPOSER} *, [data-compose-layout] *, main ${COMPOSER} textarea`
/** The focus on one means that the user has gone on to something else. */
const ROWS = 'main [data-interactive-row]'

let written: HTMLElement | null = null
globalThis.window?.addEventListener(
  'focusin',
  ({ target }) => {
    const element = target as HTMLElement
    // What opens above a card, such as a note, leads back.
    if (element.closest(ROWS) && !element.matches('[aria-haspopup]')) written = null
    else if (isTypingTarget(element) && element.matches(TEXTS)) written = element
  },
  true,
)

/** The mail or question that the user has left in the middle, as long as it is in sight. */
export const halfWritten = (): HTMLElement | null =>
  written?.checkVisibility() && !written.closest('[inert]') ? written : null
