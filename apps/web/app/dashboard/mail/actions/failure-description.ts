const DESCRIPTIONS = new Map<string | undefined, string>([
  ['NOT_READY', 'Mail is still loading. Try again in a moment.'],
  ['AUTH_REQUIRED', 'Your session needs to be refreshed. Sign in, then try again.'],
  ['AUTH_FORBIDDEN', 'This account cannot make that change. Check the account, then try again.'],
  ['NOT_FOUND', 'This email is no longer available here. Refresh, then try again.'],
  ['CONFLICT', 'This email changed somewhere else. Refresh, then try again.'],
  ['VALIDATION', 'That change is no longer valid. Refresh, then try again.'],
])

/** What to tell the user about a local operation that failed with this code. */
export const inboxActionFailureDescription = (code?: string): string =>
  DESCRIPTIONS.get(code) ?? 'Your change was not saved. Try again.'
