import { Fragment, type Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'

/** The indexes of the nearest two equal nodes from `i` and `j` on, or those behind the last ones. */
function nextEqual(former: readonly Node[], next: readonly Node[], i: number, j: number): [number, number] {
  for (let sum = i + j; sum <= former.length + next.length - 2; sum++)
    for (let at = Math.max(i, sum - next.length + 1); at < former.length && at <= sum - j; at++)
      if (former[at]!.eq(next[sum - at]!)) return [at, sum - at]
  return [former.length, next.length]
}

/**
 * Turns the document into `target` by replacing only what differs, so that the selection and the undo history keep
 * their places. What stands before `at` is already as in `target`; `former` is to become `next` there.
 */
export function replaceChanges(
  tr: Transaction,
  target: Node,
  former: readonly Node[] = tr.doc.children,
  next: readonly Node[] = target.children,
  at = 0,
): void {
  for (let i = 0, j = 0; i < former.length || j < next.length; i++, j++) {
    const [equalI, equalJ] = nextEqual(former, next, i, j)
    const [removed, added] = [former.slice(i, equalI), next.slice(j, equalJ)]
    if (removed.length === added.length && removed.every((node, k) => !node.isLeaf && node.sameMarkup(added[k]!)))
      for (const [k, node] of added.entries()) {
        replaceChanges(tr, target, removed[k]!.children, node.children, at + 1)
        at += node.nodeSize
      }
    else {
      const [old, fresh] = [Fragment.from(removed), Fragment.from(added)]
      const start = old.findDiffStart(fresh, at)!
      const end = old.findDiffEnd(fresh, at + old.size, at + fresh.size)!
      // Where a text repeats itself, the equal beginning and end overlap.
      const overlap = Math.max(0, start - Math.min(end.a, end.b))
      tr.step(new ReplaceStep(start, end.a + overlap, target.slice(start, end.b + overlap)))
      at += fresh.size
    }
    at += next[equalJ]?.nodeSize ?? 0
    ;[i, j] = [equalI, equalJ]
  }
}
