import type { PageEntityRef } from '@zenqo/contracts/chat/turn-request.ts'
import { ref } from '../chat-session/page-entity.ts'
import type { ContextPanelView } from '../rail/views.ts'

/** The record that the rail shows, which a question may call "this". */
export function entityFromView(view: ContextPanelView | null | undefined): PageEntityRef | null {
  switch (view?.type) {
    case 'profile':
      return ref('contact', view.contactId, view.name)
    case 'company':
      return ref('company', view.companyId, view.companyName)
    case 'event-details':
      return ref('event', view.eventId)
    case 'task':
      return ref('task', view.taskId)
    case 'thread':
      return ref('message', view.messageId)
    default:
      return null
  }
}
