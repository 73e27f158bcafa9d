import { z } from 'zod'
import { lowerCaseUuid, trimmedText } from '../fields.ts'
import { record } from '../json.ts'
import { homeRowWorkingContext } from './prepared-ask.ts'

export const CHAT_WORKING_CONTEXT_MAX_CONTACTS = 20
export const CHAT_WORKING_CONTEXT_MAX_QUERY = 600

export const networkTab = z.enum(['contacts', 'companies', 'leads', 'maps'])
export const currentNetworkTab = networkTab.exclude(['leads'])
export const mapLens = z.enum(['all', 'heat', 'changes', 'groups'])
export const mapContext = z.strictObject({ lens: mapLens, goingCold: z.boolean(), groupId: lowerCaseUuid.optional() })

export type NetworkWorkingContext = z.infer<typeof networkWorkingContext>
const networkWorkingContext = z
  .strictObject({
    version: z.literal(1),
    kind: z.literal('network'),
    tab: networkTab,
    query: trimmedText(1, CHAT_WORKING_CONTEXT_MAX_QUERY).optional(),
    map: mapContext.optional(),
    selection: z
      .strictObject({
        contactIds: z.array(lowerCaseUuid).min(1).max(CHAT_WORKING_CONTEXT_MAX_CONTACTS),
        /** The user selected more contacts than the list carries. */
        truncated: z.boolean(),
      })
      .optional(),
  })
  .superRefine(({ tab, query, map, selection }, context) => {
    const refuse = (path: string[], message: string) => context.addIssue({ code: 'custom', path, message })

    if (query === undefined && !map && !selection) refuse([], 'Omit empty working context.')
    if (map && tab !== 'maps') refuse(['map'], 'Map context requires Maps.')
    if (map?.groupId && map.lens !== 'groups') refuse(['map', 'groupId'], 'A map group requires the Groups lens.')
    if (map?.goingCold && map.lens !== 'heat') refuse(['map', 'goingCold'], 'Going cold requires the Heat lens.')
    if (selection && new Set(selection.contactIds).size < selection.contactIds.length) {
      refuse(['selection', 'contactIds'], 'Selected contacts must be unique.')
    }
  })

const feedWorkingContext = z.strictObject({ version: z.literal(1), kind: z.literal('feed'), eventId: lowerCaseUuid })

const inboxWorkingContext = z
  .strictObject({
    version: z.literal(1),
    kind: z.literal('inbox'),
    messageId: lowerCaseUuid,
    /** The message was opened from the attention list, not from a mailbox. */
    source: z.literal('attention').optional(),
    conversationId: lowerCaseUuid.optional(),
    accountId: lowerCaseUuid.optional(),
    act: z.literal('draft_reply').optional(),
  })
  .refine(({ source, act, accountId, conversationId }) => !source || !(act || accountId || conversationId), {
    path: ['source'],
    error: 'Attention context cannot carry mail actions or identifiers.',
  })

/** What the user has in front of them when a turn starts. A turn goes without a context that is invalid. */
export type ChatWorkingContext = z.infer<typeof ChatWorkingContext>
export const ChatWorkingContext = z.discriminatedUnion('kind', [
  networkWorkingContext,
  feedWorkingContext,
  inboxWorkingContext,
  homeRowWorkingContext,
])

export function normalizedUuid(value: unknown): string | undefined {
  return typeof value === 'string' ? lowerCaseUuid.safeParse(value.trim()).data : undefined
}

/** Builds a valid context from the loose route state of the network screens, if that state says anything. */
export function normalizeNetworkWorkingContext(input: unknown): NetworkWorkingContext | undefined {
  const state = record(input)
  const tab = currentNetworkTab.safeParse(state?.tab).data
  if (!state || !tab) return undefined

  const query = typeof state.query === 'string' ? state.query.trim().slice(0, CHAT_WORKING_CONTEXT_MAX_QUERY) : ''
  const map = tab === 'maps' ? normalizeMap(state.map) : undefined
  const selection = normalizeSelection(state.selection)
  return networkWorkingContext.safeParse({
    version: 1,
    kind: 'network',
    tab,
    ...(query && { query }),
    ...(map && { map }),
    ...(selection && { selection }),
  }).data
}

function normalizeMap(value: unknown): NetworkWorkingContext['map'] {
  const map = record(value)
  const lens = mapLens.safeParse(map?.lens).data
  if (!map || !lens || lens === 'all') return undefined
  const groupId = lens === 'groups' ? normalizedUuid(map.groupId) : undefined
  return { lens, goingCold: lens === 'heat' && map.goingCold === true, ...(groupId && { groupId }) }
}

function normalizeSelection(value: unknown): NetworkWorkingContext['selection'] {
  const selection = record(value)
  if (!Array.isArray(selection?.contactIds)) return undefined
  const ids = [...new Set(selection.contactIds.flatMap(id => normalizedUuid(id) ?? []))].toSorted()
  if (ids.length === 0) return undefined
  return {
    contactIds: ids.slice(0, CHAT_WORKING_CONTEXT_MAX_CONTACTS),
    truncated: selection.truncated === true || ids.length > CHAT_WORKING_CONTEXT_MAX_CONTACTS,
  }
}
