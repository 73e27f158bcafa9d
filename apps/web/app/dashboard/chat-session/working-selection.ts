import {
  normalizeNetworkWorkingContext,
  type ChatWorkingContext,
  type NetworkWorkingContext,
} from '@zenqo/contracts/chat/working-context.ts'
import { lowerCaseUuid } from '@zenqo/contracts/fields.ts'
import { z } from 'zod'
import { companyHref, FEED_HREF, NETWORK_HREF, profileHref } from '../navigation/addresses.ts'
import { isQiroSurfacePath } from '../navigation/conversation-address.ts'
import { canonicalPath } from '../navigation/location.ts'

const NETWORK_TAB_KEY = 'network.active-tab'

const destinationSchema = z.object({ kind: z.enum(['contact', 'company']), id: lowerCaseUuid })

/** A working context that outlives the screen on which it was chosen. */
export interface WorkingSelection {
  context: ChatWorkingContext
  /** The contact or company that a feed item is about. */
  destination?: z.infer<typeof destinationSchema>
}

/** A value of the selection store, or a page entity reference. */
interface Selected {
  kind: string
  id: string
  meta?: Readonly<Record<string, unknown>>
}

/** A feed item starts a working selection. Any other selection keeps the current one only if it is about the same record. */
export function retainWorkingSelection(
  current: WorkingSelection | null,
  selection: Selected | null,
): WorkingSelection | null {
  if (selection?.kind === 'feed_event') {
    const eventId = lowerCaseUuid.safeParse(selection.id).data
    const destination = destinationSchema.safeParse(selection.meta?.destination).data
    return eventId ? { context: { version: 1, kind: 'feed', eventId }, ...(destination && { destination }) } : null
  }
  if (!current || !selection) return null
  const id = selection.id.toLowerCase()
  return subjectsOf(current).some(subject => subject.kind === selection.kind && subject.id === id) ? current : null
}

/** The context applies on the assistant's own pages, the screen that it came from, and the pages of its subjects. */
export function workingContextForPath(current: WorkingSelection | null, path: string): ChatWorkingContext | undefined {
  if (!current) return undefined
  const page = canonicalPath(path).toLowerCase()
  const origin = current.context.kind === 'network' ? NETWORK_HREF : FEED_HREF
  const subjectPages = subjectsOf(current).map(({ kind, id }) =>
    kind === 'contact' ? profileHref(id) : companyHref(id),
  )
  return isQiroSurfacePath(page) || page === origin || subjectPages.includes(page) ? current.context : undefined
}

function subjectsOf({ context, destination }: WorkingSelection): NonNullable<WorkingSelection['destination']>[] {
  if (context.kind === 'network') return context.selection?.contactIds.map(id => ({ kind: 'contact', id })) ?? []
  return destination ? [destination] : []
}

/** The network page has a context only while a person is open in the rail. */
export function deriveNetworkWorkingContext(
  view: { type: string; contactId?: string | null | undefined } | null | undefined,
  routeState: Readonly<Record<string, unknown>>,
): NetworkWorkingContext | undefined {
  const contactIds = view?.type === 'profile' ? [view.contactId] : []
  return normalizeNetworkWorkingContext({ tab: routeState[NETWORK_TAB_KEY], selection: { contactIds } })
}
