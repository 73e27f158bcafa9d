/*
 * Adds a person to an existing group, or creates a group and then adds them. Both ways run through
 * attempt, which clears the last error and runs the write under useBusy, and both end in join,
 * which sends the membership and offers an undo. isCurrent is asked again after each request,
 * because the account may have changed while it ran.
 */
import {
  useDispatchAddGroupMember,
  useDispatchCreateGroup,
  useDispatchRemoveGroupMembers,
} from '@zenqo/hooks/local-actions/groups.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { useBusy } from '../../pieces/use-busy.ts'
import { undoAdditions } from '../data/undo-additions.ts'
import { useFreeGroupName } from '../data/use-free-group-name.ts'
import type { IsCurrent } from '../data/use-scope-guard.ts'

const CREATE_FAILED = 'Could not create group'

/** The picker's two writes. Results that arrive after a change of account are dropped. */
export function useAddToGroup(contactId: string, isCurrent: IsCurrent) {
  const findFreeName = useFreeGroupName()
  const createGroup = useDispatchCreateGroup()
  const addMember = useDispatchAddGroupMember()
  const removeMembers = useDispatchRemoveGroupMembers()
  const { busy, run } = useBusy()
  const [error, setError] = useState<string | null>(null)

  const attempt = (write: () => Promise<unknown>) =>
    void run(async () => {
      setError(null)
      await write()
    })

  async function join(group: { id: string; name: string }, fallback: string) {
    // Made here so that the returned id can be compared with it below and the undo knows which row
    // to remove.
    const id = newId()
    const added = await addMember({ id, listId: group.id, memberType: 'contact', contactId })
    if (!isCurrent()) return false
    if (!added.ok) {
      // An empty message or code is passed over too, so the user sees some text in each case.
      setError(added.message || added.code || fallback)
      return false
    }
    const undo = () =>
      undoAdditions({ memberIds: [id], removeMembers, isCurrent, fallback: 'Could not undo this addition.' })
    // An undo must not remove somebody who was added elsewhere meanwhile.
    const isNew = added.data.id === id
    toast(`Added to ${group.name}`, isNew ? { action: { label: 'Undo', onClick: () => void undo() } } : {})
    return true
  }

  return {
    busy,
    error,
    add: (group: { id: string; name: string }) => attempt(() => join(group, 'Could not add to group')),
    createAndAdd: (wanted: string, onAdded: () => void) =>
      attempt(async () => {
        const name = await findFreeName(wanted)
        if (!isCurrent()) return
        if (name === null) return setError(CREATE_FAILED)
        const created = await createGroup({ name })
        if (!isCurrent()) return
        if (!created.ok) return setError(created.message || created.code || CREATE_FAILED)
        const group = { id: created.data.id, name }
        // If this fails the new group remains. onAdded is not called, so the name field stays open
        // beside the error.
        const hasJoined = await join(group, 'Group created, but the person was not added')
        if (hasJoined) onAdded()
      }),
  }
}
