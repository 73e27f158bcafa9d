import { ContactEditorReadSchema, type ContactEditorRecord } from '@zenqo/contracts/contact-editing.ts'
import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { ContactChanges } from './contact-changes.ts'

const READ_TIMEOUT_MS = 15_000
const SAVE_TIMEOUT_MS = 30_000

/** Rejects a response that is about another user, workspace or contact. */
async function requestContact(scope: AccountScope, contactId: string, request: ServerRequest) {
  const schema = ContactEditorReadSchema.refine(
    ({ userId, workspaceId, data }) =>
      userId === scope.userId && workspaceId === scope.workspaceId && data.id === contactId.toLowerCase(),
  )
  const { data } = await callServer(`/api/contacts/${encodeURIComponent(contactId)}`, { ...request, scope, schema })
  return decodeIdentityText(data)
}

export const readContact = (scope: AccountScope, contactId: string, signal?: AbortSignal) =>
  requestContact(scope, contactId, { signal, timeoutMs: READ_TIMEOUT_MS })

/** Fails with status 409 when the contact has changed since that revision. */
export const updateContact = (
  scope: AccountScope,
  { id, revision }: Pick<ContactEditorRecord, 'id' | 'revision'>,
  changes: ContactChanges,
) =>
  requestContact(scope, id, {
    method: 'PATCH',
    body: { ...changes, expectedRevision: revision },
    timeoutMs: SAVE_TIMEOUT_MS,
  })
