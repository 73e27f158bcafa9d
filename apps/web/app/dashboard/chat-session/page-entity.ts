import type { ChatPageContext } from '@zenqo/contracts/chat/chat-request.ts'
import type { PageEntityRef } from '@zenqo/contracts/chat/turn-request.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'

const MAX_LABEL_LENGTH = 255

/** The kind of page that shows each kind of record. */
export const ENTITY_PAGE: Record<PageEntityRef['kind'], ChatPageContext> = {
  contact: 'profile',
  company: 'company',
  event: 'calendar',
  task: 'reminders',
  message: 'inbox',
  group: 'groups',
}

/** Null unless the id is a UUID. */
export function ref(kind: PageEntityRef['kind'], id: unknown, label?: string | null): PageEntityRef | null {
  if (!isUuid(id)) return null
  const shortLabel = label?.trim().slice(0, MAX_LABEL_LENGTH)
  return { kind, id, ...(shortLabel && { label: shortLabel }) }
}

export const eventPageEntityRef = (eventId: string, title: string | null) => ref('event', eventId, title)
