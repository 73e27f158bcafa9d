import { useDispatchAddGroupMember, useDispatchRemoveGroupMembers } from '@zenqo/hooks/local-actions/groups.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { undoAdditions } from '../data/undo-additions.ts'
import type { IsCurrent } from '../data/use-scope-guard.ts'
import { peopleCount } from '../list/count-copy.ts'
import { addSelection, type Selection, without } from './selection.ts'

const UNDO_FAILED = 'Could not undo. Try again from the group.'

/** The ticked people of a picker. Each leaves the selection as it is added, so a failure leaves the rest ticked. */
export function useSelection(groupId: string, groupName: string, isCurrent: IsCurrent) {
  const addMember = useDispatchAddGroupMember()
  const removeMembers = useDispatchRemoveGroupMembers()
  const [selection, setSelection] = useState<Selection>(new Map())
  const [error, setError] = useState<string | null>(null)

  function toggle(contactId: string) {
    setSelection(selection.has(contactId) ? without(selection, contactId) : new Map(selection).set(contactId, newId()))
  }

  function offerUndo(memberIds: string[]) {
    const undo = () => void undoAdditions({ memberIds, removeMembers, isCurrent, fallback: UNDO_FAILED })
    toast(`${peopleCount(memberIds.length)} added to ${groupName}`, { action: { label: 'Undo', onClick: undo } })
  }

  /** Returns whether all were added. */
  async function addAll(): Promise<boolean> {
    setError(null)
    const outcome = await addSelection(selection, {
      addMember: (contactId, id) => addMember({ id, listId: groupId, memberType: 'contact', contactId }),
      onAdded: contactId => setSelection(current => without(current, contactId)),
      isCurrent,
    })
    if (!outcome) return false
    if (outcome.memberIds.length > 0) offerUndo(outcome.memberIds)
    setError(outcome.error)
    return outcome.error === null
  }

  return { selection, error, toggle, addAll }
}
