// The address and the chat state each name a conversation, and either can change first. These rules say which follows.

type Id = string | null

export interface RouteMemory {
  lastUrlId: Id
  /** A switch that only one of the two sides has made yet. */
  pending: null | { kind: 'new-chat'; urlId: Id; openId: Id } | { kind: 'selection'; id: string; priorUrlId: Id }
}

export interface RouteStep {
  memory: RouteMemory
  /** The chat is to open this conversation. */
  open?: string
  /** The address is to name this conversation, or none. */
  address?: Id
}

export const ROUTE_START: RouteMemory = { lastUrlId: null, pending: null }

export function reconcileRoute(memory: RouteMemory, urlId: Id, openId: Id): RouteStep {
  if (isWaiting(memory, urlId, openId)) return { memory }
  if (urlId && urlId !== openId && urlId !== memory.lastUrlId) {
    return { memory: { lastUrlId: urlId, pending: { kind: 'selection', id: urlId, priorUrlId: urlId } }, open: urlId }
  }
  const isSettled = memory.pending === null && memory.lastUrlId === urlId
  const step: RouteStep = { memory: isSettled ? memory : { lastUrlId: urlId, pending: null } }
  // The address also follows a chat that was emptied elsewhere: by a delete, the panel, or a request for a new chat.
  if (urlId !== openId) step.address = openId
  return step
}

/** Whether one of the two sides has yet to follow a switch. */
function isWaiting({ pending }: RouteMemory, urlId: Id, openId: Id): boolean {
  if (!pending) return false
  if (pending.kind === 'selection') {
    const hasArrived = urlId === pending.id && openId === pending.id
    // An address that has gone elsewhere meanwhile ends the wait.
    return !hasArrived && (urlId === pending.id || urlId === pending.priorUrlId)
  }
  const isReset = openId === null || openId !== pending.openId
  return !isReset || (urlId !== null && urlId === pending.urlId)
}

/** Whether the chat still shows another conversation than the one that was asked for. */
export function isSelectionPending({ pending, lastUrlId }: RouteMemory, urlId: Id, openId: Id): boolean {
  if (pending) return pending.kind === 'selection' && pending.id !== openId
  return urlId !== null && urlId !== openId && urlId !== lastUrlId
}
