import type { AuthRejectionReason } from '@zenqo/contracts/desktop/sign-in.ts'

/** The sign-in state that tests and developers set and read through control routes. */
export interface SignInControl {
  /** Why the browser's sign-ins are refused; null while they succeed. */
  refusal: AuthRejectionReason | null
  /** The last code that each phone was sent. */
  codes: Map<string, string>
}

export const createSignInControl = (): SignInControl => ({ refusal: null, codes: new Map() })
