import { isLetter, isTypingTarget } from './typing-target.ts'

const WALKING_KEYS = /^(?:Tab|Arrow)/

/** Whether the user came to the focused control by key. The space bar presses it then, and writes nothing. */
let isWalking = false
globalThis.window?.addEventListener('pointerdown', () => (isWalking = false), true)
globalThis.window?.addEventListener(
  'keydown',
  ({ key, target }) => {
    if (WALKING_KEYS.test(key)) isWalking = true
    else if (isTypingTarget(target)) isWalking = false
  },
  true,
)

/** Whether a key that is pressed beside a half-written text goes on with it. */
export const goesOnWriting = (event: KeyboardEvent): boolean => isLetter(event) || (event.key === ' ' && !isWalking)
