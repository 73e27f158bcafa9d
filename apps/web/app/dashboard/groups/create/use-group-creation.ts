import type { GroupCluster } from '@zenqo/contracts/group-context.ts'
import {
  useDispatchCreateGroup,
  useDispatchCreateGroupFromCluster,
  useDispatchRemoveGroupMembers,
} from '@zenqo/hooks/local-actions/groups.ts'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { undoAdditions } from '../data/undo-additions.ts'
import { useFreeGroupName } from '../data/use-free-group-name.ts'
import type { IsCurrent } from '../data/use-scope-guard.ts'

const CREATE_FAILED = 'Could not create your group. Try again.'
const TAKE_FAILED = 'Could not take this suggestion. Refresh and try again.'

/** What the dialogs need to know of a group. */
export interface TargetGroup {
  id: string
  name: string
  /** Null while unknown. */
  memberCount: number | null
  memberLimit: number | null
}

export interface NewGroup {
  id: string
  name: string
  generateName?: boolean
  draft?: boolean
}

/** The two ways to create a group. A failure goes to `onError`; after a change of account nothing is reported. */
export function useGroupCreation(isCurrent: IsCurrent, onError: (message: string) => void) {
  const findFreeName = useFreeGroupName()
  const createGroup = useDispatchCreateGroup()
  const createFromCluster = useDispatchCreateGroupFromCluster()
  const removeMembers = useDispatchRemoveGroupMembers()

  function fail(message: string): null {
    if (isCurrent()) onError(message)
    return null
  }

  async function create(group: NewGroup): Promise<TargetGroup | null> {
    const name = group.generateName ? group.name : await findFreeName(group.name)
    if (name === null) return fail(CREATE_FAILED)
    const result = await createGroup({ ...group, name })
    if (!result.ok) return fail(result.message || CREATE_FAILED)
    return isCurrent() ? { id: group.id, name: result.data.name, memberCount: 0, memberLimit: null } : null
  }

  async function takeSuggestion(id: string, cluster: GroupCluster): Promise<{ id: string } | null> {
    const name = await findFreeName(cluster.name)
    if (name === null) return fail(TAKE_FAILED)
    const members = cluster.contactIds.map(contactId => ({ id: newId(), contactId }))
    const result = await createFromCluster({ id, name, clusterKey: cluster.key, members })
    if (!result.ok) return fail(result.message || TAKE_FAILED)
    if (!isCurrent()) return null
    const memberIds = members.map(member => member.id)
    const undo = () =>
      void undoAdditions({ memberIds, removeMembers, isCurrent, fallback: 'Could not undo this fill.' })
    toast(`${name} is ready`, { action: { label: 'Undo fill', onClick: undo } })
    return { id }
  }

  return { create, takeSuggestion }
}
