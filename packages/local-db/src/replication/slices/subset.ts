import { isStorableText } from '@zenqo/contracts/storable-text.ts'
import { UUID } from '../../engine/admission/account-scope.ts'
import { limits, loadingPolicies, lookupPredicates, relatedColumns } from '../../schema/loading-policies.ts'
import type { Acquisition, AcquisitionOf, AcquisitionSubset } from './acquisition.ts'
import { contractOf } from './contract-of.ts'
import { mailboxSubset } from './mailbox-subset.ts'
import { rowIdentity } from './row-identity.ts'

const MAX_WINDOW_MS = 366 * 86_400_000

/** The request for a slice. Fails when the table has no such slice. */
export function subsetFor(table: string, acquisition: Acquisition): AcquisitionSubset {
  switch (acquisition.kind) {
    case 'ids':
      return idsSubset(table, acquisition.ids)
    case 'page':
      return pageSubset(table, acquisition)
    case 'inbox':
    case 'thread':
      return mailboxSubset(table, acquisition)
    default:
      return sliceSubset(table, acquisition)
  }
}

export const numbered = (values: readonly string[]): Readonly<Record<string, string>> =>
  Object.fromEntries(values.map((value, i) => [i + 1, value]))

function idsSubset(table: string, ids: AcquisitionOf<'ids'>['ids']): AcquisitionSubset {
  const distinct = new Set(ids.map(id => rowIdentity(table, id)))
  if (ids.length === 0 || ids.length > limits.referenceIds || distinct.size < ids.length) {
    throw new Error('Invalid row references')
  }
  const { keyColumn } = contractOf(table)
  return {
    where: `${keyColumn} IN (${ids.map((_, i) => `$${i + 1}`).join(', ')})`,
    params: numbered(ids.map(String)),
    orderBy: `${keyColumn} ASC`,
    limit: limits.referenceIds,
  }
}

function pageSubset(table: string, { after }: AcquisitionOf<'page'>): AcquisitionSubset {
  const { keyColumn } = contractOf(table)
  const firstPage = { orderBy: `${keyColumn} ASC`, limit: limits.registryPage }
  if (after === undefined) return firstPage
  return { ...firstPage, where: `${keyColumn} > $1`, params: { 1: rowIdentity(table, after) } }
}

type SliceAcquisition = AcquisitionOf<'lookup' | 'related' | 'current' | 'history' | 'window'>

function sliceSubset(table: string, acquisition: SliceAcquisition): AcquisitionSubset {
  const { keyColumn } = contractOf(table)
  const { where, values } = sliceCondition(table, acquisition)
  const order = { orderBy: `${keyColumn} ASC`, limit: limits.registryPage }
  if (acquisition.after === undefined) return { where, params: numbered(values), ...order }
  return {
    where: `${where} AND ${keyColumn} > $${values.length + 1}`,
    params: numbered([...values, rowIdentity(table, acquisition.after)]),
    ...order,
  }
}

function sliceCondition(table: string, acquisition: SliceAcquisition): { where: string; values: string[] } {
  switch (acquisition.kind) {
    case 'lookup':
      return { where: lookupCondition(table, acquisition), values: [acquisition.value] }
    case 'related':
      if (!relatedColumns[table]?.includes(acquisition.column) || !UUID.test(acquisition.id)) {
        throw new Error('Unsupported related acquisition')
      }
      return { where: `${acquisition.column} = $1`, values: [acquisition.id.toLowerCase()] }
    case 'current':
    case 'history':
      return { where: currentCondition(table, acquisition.kind), values: [] }
    case 'window':
      return { where: windowCondition(table, acquisition), values: [acquisition.since, acquisition.until] }
  }
}

function lookupCondition(table: string, { field, value }: AcquisitionOf<'lookup'>) {
  const predicates = lookupPredicates[table] ?? {}
  const condition = Object.hasOwn(predicates, field) ? predicates[field] : undefined
  // oxlint-disable-next-line no-control-regex
  const isText = /^[^\0-\x1f]{1,255}$/.test(value) && isStorableText(value)
  if (!condition || !isText) throw new Error('Unsupported identity lookup')
  return condition
}

function currentCondition(table: string, kind: 'current' | 'history') {
  const policy = loadingPolicies[table]
  if (policy?.kind === 'current') return kind === 'current' ? policy.where : `NOT (${policy.where})`
  if (policy?.kind === 'window' && policy.currentWhere && kind === 'current') return policy.currentWhere
  throw new Error('No current acquisition for this table')
}

function windowCondition(table: string, { since, until }: AcquisitionOf<'window'>) {
  const policy = loadingPolicies[table]
  const lengthMs = Date.parse(until) - Date.parse(since)
  if (policy?.kind !== 'window' || !(since < until && lengthMs <= MAX_WINDOW_MS)) {
    throw new Error('Unsupported time window')
  }
  const { column, endColumn } = policy
  return endColumn ? `${endColumn} > $1 AND ${column} < $2` : `${column} >= $1 AND ${column} < $2`
}
