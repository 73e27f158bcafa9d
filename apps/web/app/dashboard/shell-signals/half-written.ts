import { COMPOSER, hasText, isTypingTarget } from './typing-target.ts'

/** Mails, replies and questions: people look things up and note them in the middle of one. */
const TEXTS = `[data-thread-reader] ${COMPOSER} *, [data-compose-layout] *, ${COMPOSER} textarea`

let written: HTMLElement | null = null
globalThis.window?.addEventListener(
  'keydown',
  ({ target }) => {
    if (isTypingTarget(target) && (target as Element).matches(TEXTS)) written = target as HTMLElement
  },
  true,
)

/** Where the user last wrote a mail or a question, as long as that is in sight and has text. */
export const halfWritten = (): HTMLElement | null =>
  written?.checkVisibility() && !written.closest('[inert]') && hasText(written) ? written : null
