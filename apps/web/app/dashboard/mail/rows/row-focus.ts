import type { Stop } from '@zenqo/contracts/time.ts'
import { takesShortcuts } from '../../shell-signals/typing-target.ts'

const ROW = '[data-inbox-row-id]'
const PRIMARY_ACTION = '[data-row-primary-action]'

export const primaryActionOf = (row: Element | null | undefined) =>
  row?.querySelector<HTMLElement>(PRIMARY_ACTION) ?? null

export const rowIdAt = (element: Element) => element.closest<HTMLElement>(ROW)?.dataset['inboxRowId'] ?? null

/**
 * In display order, without those of the retained lists that are put away. To ask these rows whether they are visible
 * would make the browser lay out every such list.
 */
const shownRows = (root: ParentNode) => [
  ...root.querySelectorAll<HTMLElement>(`${ROW}:not([data-put-away] *, [inert])`),
]

function focus(row: Element | undefined): boolean {
  const action = primaryActionOf(row)
  // The browser's own scrolling would centre the row, and the list would jump.
  action?.focus({ preventScroll: true })
  action?.scrollIntoView({ block: 'nearest' })
  return action !== null
}

export const findRow = (id: string) => shownRows(document).find(row => rowIdAt(row) === id)

/** The row that was opened last, between those before and after it. */
let opened: readonly (string | null)[] = []

/** To call as a mail is opened: an answer takes its row to the top of the list, and the user goes on where it was. */
export function keepPlace(id: string): void {
  const ids = [null, ...shownRows(document).map(rowIdAt)]
  const index = ids.indexOf(id)
  opened = ids.slice(index - 1, index + 2)
}

/** To call as the mail closes. Once the user turns to something else, its row can have moved for other reasons. */
export function returnToRow(id: string): void {
  if (focusRow(id)) document.activeElement?.addEventListener('focusout', () => (opened = []), { once: true })
  // It was snoozed, for example. Or its answer has taken it to the top, out of sight, and the next key could be meant for it.
  else if (opened[1] === id && isTopDrawn()) [opened[2], opened[0]].some(other => other && focusRow(other))
}

const isTopDrawn = () => shownRows(document).some(row => row.closest('[aria-posinset="1"]'))

/** The row beside the one that was opened last, if that has moved since then. */
function formerNeighbour(rows: readonly HTMLElement[], row: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const [before, id, after] = opened
  // The first mail isn't moved by its answer: others have come above it.
  if (rowIdAt(row) !== id || before === null) return undefined
  const ids = rows.map(rowIdAt)
  const index = rows.indexOf(row)
  if (ids[index - 1] === before || ids[index + 1] === after) return undefined
  return rows[ids.indexOf((step === 1 ? after : before) ?? null)]
}

/** These return whether there was such a row. */
export const focusRow = (id: string) => focus(findRow(id))

const listOf = (element: Element) => element.closest('[role="list"]')

/** The row that had the focus last. Another tab begins at its top, though the mail stands there too. */
let last: { id: string; list: Element | null } | null = null
globalThis.window?.addEventListener('focusin', ({ target }) => {
  const id = rowIdAt(target as Element)
  if (id) last = { id, list: listOf(target as Element) }
})

/** From no row: on from the mail that was open or the row that had the focus last, or to the first in sight. */
export function enterList(region: Element, step: 1 | -1): boolean {
  const beside = opened[1 + step]
  opened = []
  if (beside && focusRow(beside)) return true
  const { top, bottom } = region.getBoundingClientRect()
  const rows = shownRows(region).filter(row => {
    const place = row.getBoundingClientRect()
    return place.top >= top && place.bottom <= bottom
  })
  const former = rows.find(row => rowIdAt(row) === last?.id && listOf(row) === last.list)
  return former ? focusAdjacentRow(former, step) : focus(rows[0])
}

/** A row stays for a moment until its list is read again. */
const leaving = new WeakSet<Element>()
/** Some lists keep it. */
const LEAVING_MS = 2000

export function focusAdjacentRow(row: HTMLElement, step: 1 | -1): boolean {
  const rows = shownRows(document).filter(other => other === row || !leaving.has(other))
  return focus(formerNeighbour(rows, row, step) ?? rows[rows.indexOf(row) + step])
}

/**
 * To call as a change begins that takes the row from its list: the next key is for the row that takes its place, or for the
 * one before it. Returns what to call when the change has failed.
 */
export function leaveRow(row: HTMLElement): Stop {
  leaving.add(row)
  setTimeout(() => leaving.delete(row), LEAVING_MS)
  // Without the drafts above the list: they are no mails to go on with.
  const rows = shownRows(listOf(row) ?? document)
  const after = formerNeighbour(rows, row, 1)
  // The last mail of the list had none after it.
  const before = after ? undefined : formerNeighbour(rows, row, -1)
  const index = before ? rows.indexOf(before) + 1 : rows.indexOf(after ?? row)
  const isStaying = (other: Element) => !leaving.has(other)
  const next = rows.slice(index).find(isStaying) ?? rows.slice(0, index).findLast(isStaying)
  focus(next)
  return () => {
    leaving.delete(row)
    if (next?.contains(document.activeElement)) focus(row)
  }
}

/**
 * To call as an undo begins that brings a mail back: the next key is for it, unless the user goes on before its list is read
 * again. `ids`: those that its row can have.
 */
export function focusReturningRow(ids: readonly string[]): void {
  // The notice that offers the Undo gives the focus back first.
  setTimeout(() => {
    const { activeElement: place } = document
    if (!takesShortcuts(place) || ids.some(focusRow)) return
    const observer = new MutationObserver(() => {
      if (document.activeElement !== place || ids.some(focusRow)) observer.disconnect()
    })
    observer.observe(document.body, { childList: true, subtree: true })
  })
}
