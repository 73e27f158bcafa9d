/** Whose events the server allows. */
export interface Audience {
  /** Final for the page's life. */
  isBlocked: boolean
  /** Whether signed-out events may be sent. */
  allowsVisitor: boolean
  /** "silent": a member whose device sends no events. */
  member: 'pending' | 'silent' | 'sending'
}

/** What to do with an event of a signed-in or a signed-out route. */
export function verdictOf(
  { isBlocked, allowsVisitor, member }: Audience,
  isSignedIn: boolean,
): 'send' | 'hold' | 'drop' {
  if (isBlocked) return 'drop'
  if (!isSignedIn) return allowsVisitor ? 'send' : 'hold'
  if (member === 'pending') return 'hold'
  return member === 'sending' ? 'send' : 'drop'
}
