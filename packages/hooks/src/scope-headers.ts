import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

/** The server refuses a request with these when the session is another user's or in another workspace. */
export const scopeHeaders = ({ userId, workspaceId }: AccountScope) => ({
  'x-zenqo-expected-user-id': userId,
  'x-zenqo-expected-workspace-id': workspaceId,
})
