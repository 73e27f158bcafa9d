import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { Mapping } from '@tiptap/pm/transform'

interface NumberedList {
  start: number
  first: number
  next: number
  /** Whether it goes on with the numbers of the one above. Directly below that, the user has chosen its number. */
  goesOn: boolean
}

function numberedLists(doc: Node): NumberedList[] {
  const lists: NumberedList[] = []
  doc.forEach((node, start, index) => {
    if (node.type.name !== 'orderedList') return
    const first = node.attrs['start']
    const goesOn = first === lists.at(-1)?.next && doc.child(index - 1).type !== node.type
    lists.push({ start, first, next: first + node.childCount, goesOn })
  })
  return lists
}

/** Whether a number that is typed before a line begins a list. Any other one may be a day, which no deletion above may change. */
export const beginsList = (doc: Node, place: number, number: number) =>
  number === 1 || numberedLists(doc).findLast(({ start }) => start < place)?.next === number

/**
 * A list that went on with the numbers of the one above, or was split from it, still does so after a change. `back` leads to
 * places in the old document.
 */
export function numberLists(old: Node, back: Mapping, tr: Transaction): void {
  const lists = numberedLists(old)
  /** The list above, and where it ended before the change. */
  let above = { end: -1, formerEnd: -1, next: 1 }
  const nextBelow = (index: number): number => {
    const { start, first, goesOn } = lists[index]!
    if (above.formerEnd > start) return above.next
    return goesOn ? nextBelow(index - 1) : first
  }
  tr.doc.forEach((list, start) => {
    if (list.type.name !== 'orderedList') return
    const end = start + list.nodeSize
    const former = back.map(start)
    const isSplit = old.resolve(former).node(1)?.type === list.type
    const isNew = !isSplit && back.mapResult(start + 1).deleted
    const origin = lists.findLastIndex(({ start }) => start <= former)
    const goesOn = !isNew && lists[origin]?.start === former && lists[origin].goesOn
    let first = list.attrs['start']
    if (start > above.end && isSplit) first = nextBelow(origin)
    else if (start > above.end && goesOn) first = nextBelow(origin - 1)
    if (first !== list.attrs['start']) tr.setNodeAttribute(start, 'start', first)
    // A date that is typed between two points is none of them.
    if (isNew && back.mapResult(end - 1).deleted && first !== above.next) return
    above = { end, formerEnd: back.map(end - 1), next: first + list.childCount }
  })
}
