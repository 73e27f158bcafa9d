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

/** These return whether there was such a row. */
export const focusRow = (id: string) => focus(shownRows(document).find(row => rowIdAt(row) === id))

export const focusFirstRow = (region: Element) =>
  focus(shownRows(region).find(row => row.getBoundingClientRect().top >= region.getBoundingClientRect().top))

export function focusAdjacentRow(row: HTMLElement, step: 1 | -1): boolean {
  const rows = shownRows(document)
  return focus(rows[rows.indexOf(row) + step])
}
