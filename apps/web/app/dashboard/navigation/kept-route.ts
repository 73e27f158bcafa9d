import { CONVERSATION_PARAM, isHomePath, legacyChatRedirectHref } from './conversation-address.ts'
import { isHomeMapOpen } from './map-address.ts'

/**
 * How to open the route that the window showed before a restart. Home is there already by then, and shows a conversation
 * only when its view is asked for.
 */
export function keptRouteHref(route: string): string {
  const { pathname, searchParams } = new URL(route, 'app://zenqo')
  const isConversation = isHomePath(pathname) && searchParams.has(CONVERSATION_PARAM) && !isHomeMapOpen(searchParams)
  return isConversation ? legacyChatRedirectHref(searchParams) : route
}
