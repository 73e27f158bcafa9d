/** Whose data in which workspace. */
export interface AccountScope {
  userId: string
  workspaceId: string
}

/** Any version and variant, in either case. */
export const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

export function assertScope({ userId, workspaceId }: AccountScope) {
  if (!UUID.test(userId) || !UUID.test(workspaceId)) throw new Error('Invalid account scope')
}
