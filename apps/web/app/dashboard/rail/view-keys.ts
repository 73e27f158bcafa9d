import type { ContextPanelView } from './views.ts'

/** The key under which a view can be dismissed. */
export function getDismissKey(view: ContextPanelView): string {
  switch (view.type) {
    case 'profile':
      return `profile:${view.email || view.contactId || view.name || ''}`
    case 'event-details':
      return `event-details:${view.eventId}`
    case 'results-list':
      return `results-list:${view.chatContext?.conversationId ?? 'global'}:${view.heading}:${view.items.length}`
    default:
      return viewIdentity(view)
  }
}

/** The key under which a rendered panel is retained. */
export function viewIdentity(view: ContextPanelView | null): string {
  if (!view) return 'empty'
  switch (view.type) {
    case 'profile':
      return `profile:${view.contactId ?? view.email}`
    case 'company':
      return `company:${view.companyId}`
    case 'calendar':
      return `calendar:${view.date.toISOString()}`
    case 'event-details':
      return `meeting:${view.eventId}`
    case 'results-list':
      return `results:${view.heading}:${view.items.length}`
    case 'place':
      return `place:${view.placeKey}`
    case 'task':
      return `task:${view.taskId}`
    case 'thread':
      return `thread:${view.messageId}`
    case 'duplicate':
      return `duplicate:${view.itemId}`
  }
}

/** The rail starts over whenever this changes. */
export const getSectionKey = (pathname: string | null | undefined): string =>
  /^\/dashboard\/([^/]+)/.exec(pathname ?? '')?.[1] ?? 'inbox'
