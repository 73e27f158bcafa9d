import { HOME_HREF } from './addresses.ts'

export const LEGACY_CHAT_PATH = '/dashboard/chat'
export const HOME_VIEW_PARAM = 'view'
export const HOME_CONVERSATION_VIEW = 'conversation'
export const CONVERSATION_PARAM = 'conversationId'

type Path = string | null | undefined

const isPath = (path: Path, expected: string) => path?.replace(/\/+$/, '') === expected

export const isHomePath = (path: Path): boolean => isPath(path, HOME_HREF)

/** Whether the page is the assistant's own, so that it needs no panel beside it. */
export const isQiroSurfacePath = (path: Path): boolean => isHomePath(path) || isPath(path, LEGACY_CHAT_PATH)

export const homeHref = (query: URLSearchParams): string => (query.size > 0 ? `${HOME_HREF}?${query}` : HOME_HREF)

/** Where a conversation is shown; a new one without an id. */
export function homeConversationHref(
  conversationId?: string | null,
  extra: Readonly<Record<string, string>> = {},
): string {
  return homeHref(
    new URLSearchParams({
      [HOME_VIEW_PARAM]: HOME_CONVERSATION_VIEW,
      ...(conversationId && { [CONVERSATION_PARAM]: conversationId }),
      ...extra,
    }),
  )
}

/** Where the conversation of an old chat address is now. */
export function legacyChatRedirectHref(query: URLSearchParams): string {
  const { [HOME_VIEW_PARAM]: _, [CONVERSATION_PARAM]: __, ...extra } = Object.fromEntries(query)
  return homeConversationHref(query.get(CONVERSATION_PARAM), extra)
}
