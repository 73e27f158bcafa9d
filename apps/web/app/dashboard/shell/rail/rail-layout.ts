import { isHomePath, isQiroSurfacePath } from '../../navigation/conversation-address.ts'
import type { ContextPanelState } from '../../rail/context-panel.tsx'
import type { ContextPanelView } from '../../rail/views.ts'
import type { HomeMode } from '../../shell-signals/home-mode.ts'

export type RailClass = 'entity' | 'collection' | 'reader' | 'agent' | 'chat'

export interface RailSurroundings {
  path: string
  homeMode: HomeMode
  /** What the open conversation has for the rail. */
  chatRail: 'none' | 'context' | 'history'
}

const RECORD_PAGE = /^\/dashboard\/(profile|companies)\/[^/]+$/

export const isConversationShown = (path: string, homeMode: HomeMode): boolean =>
  isQiroSurfacePath(path) && (!isHomePath(path) || homeMode === 'thread')

function railClassFor(view: ContextPanelView | null, agentVisible: boolean): RailClass {
  if (agentVisible) return 'agent'
  if (view?.type === 'thread') return 'reader'
  return view?.type === 'calendar' ? 'collection' : 'entity'
}

/** What the rail shows, how wide it is, and whether it floats over the page. */
export function railLayout({ state, interaction }: ContextPanelState, around: RailSurroundings) {
  const { path, homeMode, chatRail } = around
  const agent = !isQiroSurfacePath(path) ? state.agent : null
  const isHomeAtRest = isHomePath(path) && homeMode === 'home'
  const view = !isHomeAtRest && !agent ? state.view : null
  const hasChat = chatRail !== 'none'

  // A preview over something else takes that one's place and width, so that the page doesn't shift under the pointer.
  const isPreview = view !== null && interaction === 'preview'
  const isAnchored = isPreview && (state.anchor !== null || hasChat)
  const sizedView = isAnchored ? (state.anchor?.view ?? null) : view

  const isOverMap = isHomePath(path) && homeMode === 'map' && view !== null
  const isOverRecordPage = RECORD_PAGE.test(path) && isPreview && !isAnchored
  const isOverHistory = chatRail === 'history' && !agent && (!view || isPreview)
  return {
    agent,
    view,
    isVisible: agent !== null || view !== null || hasChat,
    railClass: !agent && !sizedView && hasChat ? 'chat' : railClassFor(sizedView, agent !== null),
    isOverlay: isOverMap || isOverRecordPage || isOverHistory,
    isOverMap,
  } as const
}
