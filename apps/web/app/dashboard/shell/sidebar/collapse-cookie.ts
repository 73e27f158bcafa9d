const COLLAPSE_COOKIE = 'zenqo_sidebar_collapsed'
/** A year, in seconds. */
const COOKIE_MAX_AGE = 31_536_000

/** Tells the server how the user left the sidebar. The page itself always begins with a narrow one. */
export function saveCollapsed(isCollapsed: boolean): void {
  const secure = location.protocol === 'https:' ? '; Secure' : ''
  document.cookie = `${COLLAPSE_COOKIE}=${isCollapsed ? 1 : 0}; Path=/; Max-Age=${COOKIE_MAX_AGE}; SameSite=Lax${secure}`
}
