import type { AccountScope } from './account-scope.ts'

export interface AccessChannel {
  notifyRevoked(): void
  close(): void
}

/** Has the windows that work on one workspace of one store learn at once that access was revoked. */
export function openAccessChannel(dbName: string, scope: AccountScope, onRevoked: () => void): AccessChannel {
  const channel = new BroadcastChannel(`zenqo-access:${dbName}:${scope.userId}:${scope.workspaceId}`)
  channel.addEventListener('message', ({ data }) => {
    if (data === 'revoked') onRevoked()
  })
  return {
    notifyRevoked: () => channel.postMessage('revoked'),
    close: () => channel.close(),
  }
}
