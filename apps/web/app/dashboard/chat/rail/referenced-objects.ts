import {
  isPersonReference,
  type ObjectReference,
  referenceIdentity,
} from '@zenqo/contracts/chat/semantic-references.ts'
import { record } from '@zenqo/contracts/json.ts'
import { matchReferencesInText } from '../../chat-session/reference-matching.ts'
import type { AgentChatTurn, ChatToolPart } from '../../chat-session/turns.ts'
import { uniqueBy } from './mentioned-people.ts'

export interface RailObject {
  key: string
  kind: ObjectReference['kind'] | 'company'
  id: string
  title: string
}

/** Where a tool's result holds its records: in a list, in one field, or else at its top level. */
interface ObjectSource {
  kind: RailObject['kind']
  list?: string
  field?: string
  id: string[]
  title: string[]
}

const SOURCES = new Map<string, ObjectSource>([
  [
    'query_companies',
    {
      kind: 'company',
      list: 'companies',
      id: ['globalCompanyId', 'global_company_id'],
      title: ['companyName', 'company_name'],
    },
  ],
  ['search_emails', { kind: 'email', list: 'emails', id: ['id'], title: ['subject'] }],
  ['get_email_thread', { kind: 'email_thread', id: ['thread_id'], title: ['subject'] }],
  ['get_calendar', { kind: 'event', list: 'events', id: ['id'], title: ['title'] }],
  ['list_tasks', { kind: 'task', list: 'tasks', id: ['id'], title: ['title'] }],
  ['get_groups', { kind: 'group', list: 'groups', id: ['id'], title: ['name'] }],
  ['get_group_members', { kind: 'group', field: 'group', id: ['id'], title: ['name'] }],
  ['get_meeting_brief', { kind: 'event', field: 'event', id: ['id'], title: ['title'] }],
])

const cache = new WeakMap<AgentChatTurn, RailObject[]>()

/** Newest turn first; within a turn what its text names, then the results of its tool calls from the last back. */
export function selectReferencedObjects(turns: readonly AgentChatTurn[]): RailObject[] {
  const objects = turns.toReversed().flatMap(turn => {
    const own = cache.get(turn) ?? objectsOfTurn(turn)
    cache.set(turn, own)
    return own
  })
  return uniqueBy(objects, object => object.key)
}

function objectsOfTurn({ text, semanticReferences, toolParts }: AgentChatTurn): RailObject[] {
  const matches = semanticReferences ? matchReferencesInText(text, semanticReferences.references) : []
  const named = matches.flatMap(({ reference }) => {
    if (isPersonReference(reference)) return []
    // An identity reads "kind:id".
    const id = referenceIdentity(reference).slice(`${reference.kind}:`.length)
    return railObject(reference.kind, id, reference.name)
  })
  // A company search returns many candidates; an answer with references says which of them it means.
  const parts = toolParts.filter(part => !(semanticReferences && part.toolName === 'query_companies'))
  return [...named, ...parts.toReversed().flatMap(objectsFromToolPart)]
}

export function objectsFromToolPart({ toolName, output }: ChatToolPart): RailObject[] {
  const source = SOURCES.get(toolName)
  const result = record(output)
  if (!source || !result) return []
  const payload = (result.ok === true && record(result.data)) || result
  const rows = source.list ? payload[source.list] : [source.field ? payload[source.field] : payload]
  if (!Array.isArray(rows)) return []
  return rows.flatMap(row => railObject(source.kind, firstText(row, source.id), firstText(row, source.title)))
}

const railObject = (kind: RailObject['kind'], id: string | undefined, title: string | undefined): RailObject[] =>
  id && title ? [{ key: `${kind}:${id}`, kind, id, title }] : []

const firstText = (row: unknown, fields: readonly string[]) =>
  fields
    .map(field => record(row)?.[field])
    .map(value => (typeof value === 'string' ? value.trim() : ''))
    .find(Boolean)
