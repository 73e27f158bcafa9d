/** Loads the page again, with the sign-in. The query says what didn't go as it should. */
export function leaveForSignIn(query = new URLSearchParams()): void {
  // A browser may keep this page as it stands, with all that it knows of the session, and bring it back with "back".
  window.addEventListener('pageshow', ({ persisted }) => persisted && location.replace('/login'))
  location.assign(query.size > 0 ? `/login?${query}` : '/login')
}
