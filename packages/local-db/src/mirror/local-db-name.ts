/** Every account has a store of its own on this Mac, so that none shuts out another. */
export const localDbName = (userId: string) => `zenqo-${userId.toLowerCase()}`
