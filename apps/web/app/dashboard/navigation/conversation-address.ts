const HOME_PATH = '/dashboard/home'
const LEGACY_CHAT_PATH = '/dashboard/chat'

export const isHomePath = (path: string): boolean => path === HOME_PATH

/** Whether the page is the assistant's own, so that it needs no panel beside it. */
export const isQiroSurfacePath = (path: string): boolean => path === HOME_PATH || path === LEGACY_CHAT_PATH

/** Where a conversation is shown; a new one without an id. */
export function homeConversationHref(
  conversationId: string | null,
  extra: Readonly<Record<string, string>> = {},
): string {
  const query = new URLSearchParams({ view: 'conversation', ...(conversationId && { conversationId }), ...extra })
  return `${HOME_PATH}?${query}`
}

/** Where the conversation of an old chat address is now. */
export function legacyChatRedirectHref(query: URLSearchParams): string {
  const { view: _, conversationId: __, ...extra } = Object.fromEntries(query)
  return homeConversationHref(query.get('conversationId'), extra)
}
