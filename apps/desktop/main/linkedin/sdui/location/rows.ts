import { asRecord, trimOrNull, member } from '../../parsing/json-values.ts'
import { onlyItem } from '../flight/actions.ts'
import { parseRscFragments } from '../flight/fragments.ts'

export interface TypeaheadRow {
  label: string
  geoId: string
}

const MAX_WALK_DEPTH = 40
const MAX_LABEL_LENGTH = 500
const MAX_GEO_ID_LENGTH = 200
const LOCATION_ROW_COMPONENT_TYPE = 'searchFilterTypeaheadEntityRow'
const GEO_ACTION_ID = /FILTER_ITEM_geoUrn_(\d+)(?:_|$)/g

/** The places that a typeahead response offers. The first row of a geo id wins. */
export function parseLocationTypeaheadRows(body: string): TypeaheadRow[] {
  const rows = new Map<string, TypeaheadRow>()
  for (const row of parseRscFragments(body).flatMap(fragment => collectRows(fragment, 0))) {
    if (!rows.has(row.geoId)) rows.set(row.geoId, row)
  }
  return [...rows.values()]
}

/** LinkedIn renders a place in one of two ways: as a checkbox, or as an entity row. */
function collectRows(node: unknown, depth: number): TypeaheadRow[] {
  if (depth > MAX_WALK_DEPTH || typeof node !== 'object' || node === null) return []
  const record = asRecord(node)
  if (record.role === 'checkbox') return rowOf(record['aria-label'], collectGeoActionIds(record, 0))
  if (record.componentType === LOCATION_ROW_COMPONENT_TYPE) {
    return rowOf(member(record, 'title', 'text'), geoIdsIn(member(record, 'onTap', 'action', 'actionKey')))
  }
  return Object.values(node).flatMap(child => collectRows(child, depth + 1))
}

function rowOf(text: unknown, geoIds: readonly string[]): TypeaheadRow[] {
  const label = trimOrNull(text)
  const geoId = onlyItem(new Set(geoIds))
  if (label === null || geoId === null || !isDisplayText(label)) return []
  return [{ label: label.slice(0, MAX_LABEL_LENGTH), geoId: geoId.slice(0, MAX_GEO_ID_LENGTH) }]
}

function collectGeoActionIds(node: unknown, depth: number): string[] {
  if (depth > MAX_WALK_DEPTH) return []
  if (typeof node !== 'object' || node === null) return geoIdsIn(node)
  return Object.values(node).flatMap(child => collectGeoActionIds(child, depth + 1))
}

const geoIdsIn = (value: unknown) =>
  typeof value === 'string' ? Array.from(value.matchAll(GEO_ACTION_ID), match => match[1]!) : []

/** Tells a label for people from a component key. */
const isDisplayText = (text: string) =>
  text.length >= 2 && /[a-z]/i.test(text) && !/FILTER_ITEM/i.test(text) && !/^[A-Z\d_]+$/.test(text)
