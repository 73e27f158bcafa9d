import type { ChatPageContext } from '@zenqo/contracts/chat/chat-request.ts'
import type { PageEntityRef, TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { ChatWorkingContext } from '@zenqo/contracts/chat/working-context.ts'
import { record } from '@zenqo/contracts/json.ts'
import { ENTITY_PAGE, ref } from '../../chat-session/page-entity.ts'
import { deriveNetworkWorkingContext } from '../../chat-session/working-selection.ts'
import type { ContextPanelView } from '../../rail/views.ts'
import { entityFromView } from '../entity-from-view.ts'

type RouteState = Readonly<Record<string, unknown>>

const ATTENTION_PREFIX = 'attention:'

/** The server's names for the sections. Its "home" is the feed. */
const SECTION_PAGE = new Map<string, ChatPageContext>([
  ['', 'home'],
  ['feed', 'home'],
  ['home', 'chat'],
  ['chat', 'chat'],
  ['inbox', 'inbox'],
  ['network', 'connections'],
  ['profile', 'profile'],
  ['companies', 'company'],
  ['groups', 'groups'],
  ['reminders', 'reminders'],
  ['settings', 'settings'],
  ['search', 'search'],
])

const SECTION_ENTITY = new Map<string, PageEntityRef['kind']>([
  ['profile', 'contact'],
  ['companies', 'company'],
  ['groups', 'group'],
])

export function deriveInboxWorkingContext(routeState: RouteState): ChatWorkingContext | undefined {
  const id = record(routeState['inbox.selection'])?.messageId
  if (typeof id !== 'string') return undefined
  const subject = id.startsWith(ATTENTION_PREFIX)
    ? { messageId: id.slice(ATTENTION_PREFIX.length), source: 'attention' }
    : { messageId: id }
  return ChatWorkingContext.safeParse({ version: 1, kind: 'inbox', ...subject }).data
}

/**
 * What a turn tells the server about where the user is. The rail's visible view wins over the route. `selectedView` is
 * what the rail shows apart from a hover preview.
 */
export function derivePageContext(
  view: ContextPanelView | null,
  pathname: string,
  routeState: RouteState = {},
  selectedView = view,
): TurnPageContext {
  const [root, name = '', id] = pathname.split('/').filter(Boolean)
  const section = root === 'dashboard' ? name : null
  const workingContext = sectionWorkingContext(section, selectedView, routeState)
  const working = workingContext && { workingContext }

  const entity = entityFromView(view) ?? routeEntity(section, id, workingContext)
  if (entity) return { pageContext: ENTITY_PAGE[entity.kind], pageEntityRef: entity, ...working }
  if (view?.type === 'calendar') return { pageContext: 'calendar' }
  const pageContext = section === null ? undefined : SECTION_PAGE.get(section)
  return pageContext ? { pageContext, ...working } : {}
}

function sectionWorkingContext(section: string | null, selectedView: ContextPanelView | null, routeState: RouteState) {
  if (section === 'network') return deriveNetworkWorkingContext(selectedView, routeState)
  return section === 'inbox' ? deriveInboxWorkingContext(routeState) : undefined
}

function routeEntity(section: string | null, id: string | undefined, working: ChatWorkingContext | undefined) {
  const kind = SECTION_ENTITY.get(section ?? '')
  if (kind) return ref(kind, id)
  return working?.kind === 'inbox' && working.source !== 'attention' ? ref('message', working.messageId) : null
}
