import { asRecord, isRecord, type JsonRecord, member } from '../../parsing/json-values.ts'
import { INVALID_SEMANTIC_ROW, type RowsById, semanticRowReferenceId } from './rows.ts'

// Every walk is bounded, since rows may refer to each other many times over, or in a cycle.

export const MAX_SEMANTIC_WALK_DEPTH = 128
export const MAX_SEMANTIC_ROW_EXPANSIONS = 256
export const MAX_STRUCTURED_ATTESTATION_NODES = 200_000

/** `['$', type, key, props]` */
export type FlightElement = readonly ['$', ...unknown[]]
export const isFlightElement = (value: unknown): value is FlightElement => Array.isArray(value) && value[0] === '$'
export const propsOf = (element: FlightElement): JsonRecord => asRecord(element[3])

/** What a walk met, in pre-order. */
interface SemanticNodes {
  records: JsonRecord[]
  elements: FlightElement[]
  /** The arrays that are not elements. */
  lists: unknown[][]
  /** False when a bound, a cycle or an invalid row kept the walk from a branch. */
  complete: boolean
}

/** Walks the rendered tree below a node. Without `byId` no row reference is followed. */
export function walkSemanticTree(root: unknown, byId?: RowsById): SemanticNodes {
  const nodes: Omit<SemanticNodes, 'complete'> = { records: [], elements: [], lists: [] }
  const references = semanticReferenceState(byId)

  /** Row references are followed only among children, not as the root or in place of an element's props. */
  function walk(value: unknown, depth: number, mayFollow: boolean): void {
    if (!references.admits(depth)) return
    const isReference = mayFollow && references.expand(value, row => walk(row, depth + 1, true))
    if (isReference) return
    if (isFlightElement(value)) {
      nodes.elements.push(value)
      walk(value[3], depth + 1, false)
    } else if (Array.isArray(value)) {
      nodes.lists.push(value)
      for (const item of value) walk(item, depth + 1, mayFollow)
    } else if (isRecord(value)) {
      nodes.records.push(value)
      for (const child of childrenOf(value)) walk(child, depth + 1, true)
    }
  }
  walk(root, 0, false)
  return { ...nodes, complete: references.isValid() }
}

/** The visible text below a node, with white space collapsed; empty when part of it is unreadable. */
export function semanticTextOf(root: unknown, byId?: RowsById): string {
  const pieces: string[] = []
  const references = semanticReferenceState(byId)

  function collect(value: unknown, depth: number): void {
    if (!references.admits(depth)) return
    const isReference = references.expand(value, row => collect(row, depth + 1))
    if (isReference) return
    if (typeof value === 'string') {
      if (!value.startsWith('$')) pieces.push(value)
      return
    }
    for (const child of textSourcesOf(value)) collect(child, depth + 1)
  }
  collect(root, 0)
  return references.isValid() ? pieces.join('').replace(/\s+/g, ' ').trim() : ''
}

/** Every record under any key of the roots, rendered or not; null when they exceed the bounds. */
export function walkStructuredValues(roots: readonly unknown[]): JsonRecord[] | null {
  const records: JsonRecord[] = []
  let nodeCount = 0

  function walk(value: unknown, depth: number): boolean {
    if (depth > MAX_SEMANTIC_WALK_DEPTH || nodeCount >= MAX_STRUCTURED_ATTESTATION_NODES) return false
    if (typeof value !== 'object' || value === null) return true
    nodeCount += 1
    if (isRecord(value)) records.push(value)
    return Object.values(value).every(child => walk(child, depth + 1))
  }
  return roots.every(root => walk(root, 0)) ? records : null
}

function textSourcesOf(value: unknown): unknown[] {
  if (isFlightElement(value)) return childrenOf(propsOf(value))
  return Array.isArray(value) ? value : childrenOf(asRecord(value))
}

const childrenOf = (record: JsonRecord) =>
  [record.children, member(record, 'textProps', 'children')].filter(child => child !== undefined)

/** Tracks one walk's depth and row expansions. A walk goes on through its other branches once it is invalid. */
function semanticReferenceState(byId: RowsById | undefined) {
  const activeRows = new Set<string>()
  let expansions = 0
  let invalid = false
  return {
    isValid: () => !invalid,
    admits(depth: number): boolean {
      invalid ||= depth > MAX_SEMANTIC_WALK_DEPTH
      return depth <= MAX_SEMANTIC_WALK_DEPTH
    },
    /** Walks the row that the value refers to. Returns false when it is no reference to a known row. */
    expand(value: unknown, walkRow: (row: unknown) => void): boolean {
      const id = semanticRowReferenceId(value)
      if (id === null || !byId?.has(id)) return false
      const row = byId.get(id)
      if (row === INVALID_SEMANTIC_ROW || activeRows.has(id) || expansions >= MAX_SEMANTIC_ROW_EXPANSIONS) {
        invalid = true
        return true
      }
      expansions += 1
      activeRows.add(id)
      walkRow(row)
      activeRows.delete(id)
      return true
    },
  }
}
