import { compareText } from '../data/map-point.ts'
import { type Box, boxesOverlap, moveBox } from '../geometry/boxes.ts'
import { type LatLng, mercatorX, mercatorY, worldSize } from '../geometry/projection.ts'
import { LEVEL_MARGIN } from './clusters.ts'

const MARKER_GAP = 4

export interface FoldingNode extends LatLng {
  key: string
  count: number
}

export interface FoldOptions<Node> {
  zoom: number
  /** Relative to the node's position. */
  box(node: Node): Box
  merge(larger: Node, smaller: Node): Node
  gap?: number
}

/** The widest view in which a level is shown, and so the one in which its markers are closest. */
export const foldZoom = (level: number) => Math.max(0, level - LEVEL_MARGIN)

const compareRank = (a: FoldingNode, b: FoldingNode) => b.count - a.count || compareText(a.key, b.key)
export const ranksAbove = (a: FoldingNode, b: FoldingNode) => compareRank(a, b) < 0

/** Merges markers until every one is at least `gap` clear of all others. Returns them sorted by key. */
export function foldMarkers<Node extends FoldingNode>(
  nodes: readonly Node[],
  { zoom, box, merge, gap = MARKER_GAP }: FoldOptions<Node>,
): Node[] {
  const world = worldSize(zoom)
  const placed: { node: Node; at: Box }[] = []

  function place(node: Node) {
    const at = moveBox(box(node), mercatorX(node.longitude) * world, mercatorY(node.latitude) * world)
    const [rival] = placed.filter(other => boxesOverlap(at, other.at, gap)).sort((a, b) => compareRank(a.node, b.node))
    if (!rival) return void placed.push({ node, at })
    placed.splice(placed.indexOf(rival), 1)
    // The merged marker may be wider, and reach further neighbors.
    place(ranksAbove(node, rival.node) ? merge(node, rival.node) : merge(rival.node, node))
  }

  for (const node of nodes.toSorted(compareRank)) place(node)
  return placed.map(({ node }) => node).sort((a, b) => compareText(a.key, b.key))
}
