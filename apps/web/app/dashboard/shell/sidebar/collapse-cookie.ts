const YEAR_S = 31_536_000

/** Tells the server how the user left the sidebar. The page itself always begins with a narrow one. */
export function tellCollapsed(isCollapsed: boolean): void {
  const secure = location.protocol === 'https:' ? '; Secure' : ''
  document.cookie = `zenqo_sidebar_collapsed=${isCollapsed ? 1 : 0}; Path=/; Max-Age=${YEAR_S}; SameSite=Lax${secure}`
}
