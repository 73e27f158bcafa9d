import {
  useDispatchAddGroupMember,
  useDispatchCreateGroup,
  useDispatchRemoveGroupMember,
} from '@zenqo/hooks/local-actions/groups.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { type RefObject, useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { useBusy } from '../../pieces/use-busy.ts'

/** The picker's two writes. Results that arrive after a change of account are dropped. */
export function useAddToGroup(contactId: string, scopeRef: RefObject<AccountScope | null>) {
  const createGroup = useDispatchCreateGroup()
  const addMember = useDispatchAddGroupMember()
  const removeMember = useDispatchRemoveGroupMember()
  const { busy, run } = useBusy()
  const [error, setError] = useState<string | null>(null)

  function whileCurrent(write: (isCurrent: () => boolean) => Promise<void>) {
    const scope = scopeRef.current
    if (!scope) return
    const isCurrent = () =>
      scopeRef.current?.userId === scope.userId && scopeRef.current.workspaceId === scope.workspaceId
    void run(() => {
      setError(null)
      return write(isCurrent)
    })
  }

  async function join(group: { id: string; name: string }, fallback: string, isCurrent: () => boolean) {
    const id = newId()
    const added = await addMember({ id, listId: group.id, memberType: 'contact', contactId })
    if (!isCurrent()) return false
    if (!added.ok) {
      setError(added.message || added.code || fallback)
      return false
    }
    async function undo() {
      if (!isCurrent()) return
      const removed = await removeMember(id)
      if (!removed.ok) toast.error(removed.message || 'Could not undo this addition.')
    }
    toast(`Added to ${group.name}`, { action: { label: 'Undo', onClick: () => void undo() } })
    return true
  }

  return {
    busy,
    error,
    add: (group: { id: string; name: string }) =>
      whileCurrent(async isCurrent => void (await join(group, 'Could not add to group', isCurrent))),
    createAndAdd: (name: string, onAdded: () => void) =>
      whileCurrent(async isCurrent => {
        const created = await createGroup({ name })
        if (!isCurrent()) return
        if (!created.ok) return setError(created.message || created.code || 'Could not create group')
        const group = { id: created.data.id, name }
        if (await join(group, 'Group created, but the person was not added', isCurrent)) onAdded()
      }),
  }
}
