import type { ChatTurnRequest } from '@zenqo/contracts/chat/turn-request.ts'
import { ChatWorkingContext } from '@zenqo/contracts/chat/working-context.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { pageHandle, pageProof } from '@zenqo/contracts/local-tools/page-checks.ts'
import { z } from 'zod'
import { DEVICE_UUID } from '../local-tools/bridge.ts'
import { keysWithPrefix, tryStorage, type KeyValueStore } from './key-value-store.ts'

export const MAX_AUTOMATIC_TURN_RECOVERIES = 3
const PENDING_INITIAL_TURN_PREFIX = 'zenqo.chat.pending-initial.v1'
const CLIENT_INSTANCE_KEY = 'zenqo.chat.client-instance.v1'

const requestShape = z.looseObject({
  turnId: DEVICE_UUID,
  messages: z.array(z.unknown()).min(1),
  conversationId: DEVICE_UUID.nullable(),
  workingContext: ChatWorkingContext.optional(),
})

/** The checkpoint of a running turn, from which a later session sends the same request again. */
export type PendingInitialTurn = z.infer<typeof pendingInitialTurnShape>
const pendingInitialTurnShape = z
  .object({
    version: z.literal(3),
    sessionUserId: z.string(),
    endpoint: z.string(),
    clientInstanceId: z.string().max(128),
    // Checked but not rebuilt, so that the request is sent again exactly as it was.
    body: z.custom<ChatTurnRequest>(body => requestShape.safeParse(body).success),
    userText: z.string(),
    startedAt: z.number(),
    updatedAt: z.number(),
    recoveryAttempts: z.int().min(0).max(MAX_AUTOMATIC_TURN_RECOVERIES),
    recoveryState: z.enum(['pending', 'needs_attention']),
    deliveryState: z.enum(['pending', 'terminal_accepted']),
    recoveryId: DEVICE_UUID.nullable(),
    assignedConversationId: DEVICE_UUID.nullable(),
    localToolHandle: pageHandle.nullable(),
    providerBindingProof: pageProof.nullable(),
  })
  .refine(({ startedAt, updatedAt }) => updatedAt >= startedAt)
  .refine(
    ({ localToolHandle: handle, providerBindingProof: proof }) =>
      !handle || !proof || handle.missionId === proof.missionId,
  )

export const conversationOf = (turn: PendingInitialTurn) => turn.assignedConversationId ?? turn.body.conversationId

/** All windows of the application share this id, and it survives a restart. */
export const desktopClientInstanceId = (deviceId: string) => `desktop:${deviceId}`

/** Names this window across its reloads. */
export function browserClientInstanceId(windowStore: KeyValueStore | null): string {
  const id = tryStorage(windowStore, store => {
    const known = DEVICE_UUID.safeParse(store.getItem(CLIENT_INSTANCE_KEY)).data
    if (known) return known
    const created = crypto.randomUUID()
    store.setItem(CLIENT_INSTANCE_KEY, created)
    return created
  })
  return id ? `tab:${id}` : `ephemeral:${crypto.randomUUID()}`
}

export type PendingTurnStore = ReturnType<typeof createPendingTurnStore>

/** The checkpoints of one user and route, in the storage that all windows share. No operation throws. */
export function createPendingTurnStore(
  storage: KeyValueStore | null,
  userId: string,
  endpoint: string,
  now: () => number,
) {
  const userScope = `${PENDING_INITIAL_TURN_PREFIX}:${userId}:${encodeURIComponent(endpoint)}:`
  const clientScope = (clientInstanceId: string) => `${userScope}${clientInstanceId}:`
  const keyOf = (turn: PendingInitialTurn) => clientScope(turn.clientInstanceId) + turn.body.turnId

  /** Returns the valid records of a scope, and removes the others. */
  const sweep = (store: KeyValueStore, scope: string) =>
    keysWithPrefix(store, scope).flatMap(key => {
      const turn = parseJsonAs(pendingInitialTurnShape, store.getItem(key))
      if (turn?.sessionUserId === userId && turn.endpoint === endpoint && keyOf(turn) === key) return turn
      store.removeItem(key)
      return []
    })

  /** Removes the matching checkpoints, whichever client wrote them, and returns them. */
  const clearWhere = (matches: (turn: PendingInitialTurn) => boolean): PendingInitialTurn[] =>
    tryStorage(storage, store => {
      const cleared = sweep(store, userScope).filter(matches)
      for (const turn of cleared) store.removeItem(keyOf(turn))
      return cleared
    }) ?? []

  return {
    /** Returns whether the checkpoint was stored. */
    persist: (turn: PendingInitialTurn): boolean =>
      tryStorage(storage, store => {
        store.setItem(keyOf(turn), JSON.stringify({ ...turn, updatedAt: now() }))
        sweep(store, userScope)
        return true
      }) ?? false,

    readNewest: (clientInstanceId: string): PendingInitialTurn | null =>
      tryStorage(storage, store => sweep(store, clientScope(clientInstanceId)))
        ?.toSorted((a, b) => b.updatedAt - a.updatedAt || b.startedAt - a.startedAt)
        .at(0) ?? null,

    clearWhere,
    clearTurn: (turnId: string) => void clearWhere(turn => turn.body.turnId === turnId),
  }
}
