import { err, ok } from '@zenqo/contracts/result.ts'
import { asList, isRecord, type JsonRecord, member } from '../parsing/json-values.ts'
import { type DmResult, MAX_PAGE_ELEMENTS } from './scope.ts'

const MAX_INCLUDED_ELEMENTS = 5000

export type Entities = ReadonlyMap<string, JsonRecord>

export const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)
export const booleanOrNull = (value: unknown) => (typeof value === 'boolean' ? value : null)

/** A reference is a URN, or the entity itself. */
export const urnOf = (reference: unknown) => textOrNull(reference) ?? textOrNull(member(reference, 'entityUrn'))
export const rowOf = (reference: unknown, entities: Entities) =>
  isRecord(reference) ? reference : entities.get(urnOf(reference) ?? '')
/** The starred member holds references; the plain one may hold the entities. */
export const referenceAt = (row: unknown, name: string) => member(row, `*${name}`) ?? member(row, name)

export function referenceIndex(
  response: unknown,
  name: string,
): DmResult<{ collection: JsonRecord; entities: Entities }> {
  const root = [member(response, 'data', 'data'), member(response, 'data')].find(isRecord)
  const collection = member(root, name)
  if (!isRecord(collection)) return err('invalid_page')
  const included = asList(member(response, 'included'))
  if (included.length > MAX_INCLUDED_ELEMENTS) return err('page_limit_exceeded')

  const entities = new Map<string, JsonRecord>()
  for (const entity of included.filter(isRecord)) {
    const urn = urnOf(entity)
    if (urn === null) continue
    if (entities.has(urn)) return err('invalid_page')
    entities.set(urn, entity)
  }
  return ok({ collection, entities })
}

/** A collection's distinct elements, by URN. */
export function references(collection: unknown): DmResult<Map<string, unknown>> {
  const elements = referenceAt(collection, 'elements')
  if (!Array.isArray(elements)) return err('invalid_page')
  if (elements.length > MAX_PAGE_ELEMENTS) return err('page_limit_exceeded')
  const byUrn = new Map<string, unknown>()
  for (const element of elements) {
    const urn = urnOf(element)
    if (urn === null) return err('invalid_page')
    byUrn.set(urn, element)
  }
  return ok(byUrn)
}
