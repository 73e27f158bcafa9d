/*
 * Makes the changes to groups and their members that screens ask for. Adding a member also records
 * its list and contact in a map that the whole window shares; both removal hooks look there, so
 * that a removal can name the member by more than its id.
 */
import type { AddGroupMemberSchema, CreateGroupSchema } from '@zenqo/contracts/operations/groups.ts'
import type { MemberSelector } from '@zenqo/local-db/outbox/groups/group-command.ts'
import { useCallback } from 'react'
import { v7 as newId } from 'uuid'
import type { z } from 'zod'
import { dispatcher, plainDispatcher } from './dispatcher.ts'
import { invokeDescriptor } from './invoke-descriptor.ts'
import { useLocalActions } from './use-local-actions.ts'

type NewGroup = Omit<z.input<typeof CreateGroupSchema>, 'id'> & { id?: string | undefined }
type NewMember = Omit<z.input<typeof AddGroupMemberSchema>, 'id'> & { id?: string | undefined }

/**
 * Without an id, a new one is made for each call. A falsy `generateName` or `draft` is left out:
 * `{ draft: false }` sends no `draft` key at all.
 */
export const useDispatchCreateGroup = dispatcher(
  ({ groupCreate }) => groupCreate,
  ({ id = newId(), generateName, draft, ...group }: NewGroup) => ({
    id,
    ...group,
    ...(generateName && { generateName }),
    ...(draft && { draft }),
  }),
)
export const useDispatchCreateGroupFromCluster = plainDispatcher(({ groupCreateFromCluster }) => groupCreateFromCluster)
export const useDispatchUpdateGroup = plainDispatcher(({ groupUpdate }) => groupUpdate)
export const useDispatchDeleteGroup = dispatcher(
  ({ groupDelete }) => groupDelete,
  (id: string) => ({ id }),
)

/**
 * Who came into which group in this window, by the id of the membership. The server may know it by another id when the
 * user takes it back.
 */
const added = new Map<string, MemberSelector>()

export function useDispatchAddGroupMember() {
  const actions = useLocalActions()
  return useCallback(
    async ({ id = newId(), ...member }: NewMember) => {
      const result = await invokeDescriptor(actions && actions.groupAddMember, { id, ...member })
      const { listId, contactId } = member
      if (result.ok && contactId) {
        // The id that was sent and the one in the result may differ, and a screen may hold either.
        // Both are kept in lower case, as `removalOf` looks them up.
        for (const membership of [id, result.data.id]) added.set(membership.toLowerCase(), { listId, contactId })
      }
      return result
    },
    [actions],
  )
}

/**
 * For a membership that wasn't recorded in this window, the id goes alone.
 */
function removalOf(memberId: string) {
  const selector = added.get(memberId.toLowerCase())
  return selector ? { memberId, selector } : { memberId }
}

export const useDispatchRemoveGroupMember = dispatcher(({ groupRemoveMember }) => groupRemoveMember, removalOf)

/** Removes all of them or none. */
export const useDispatchRemoveGroupMembers = dispatcher(
  ({ groupRemoveMember: { name, invokeAll } }) => ({ name, invoke: invokeAll }),
  (memberIds: readonly string[]) => memberIds.map(removalOf),
)
