import {
  AddGroupMemberSchema,
  CreateGroupFromClusterSchema,
  CreateGroupSchema,
  DeleteGroupSchema,
  RemoveGroupMemberSchema,
  ReorderGroupsSchema,
  UpdateGroupSchema,
} from '@zenqo/contracts/operations/groups.ts'
import { z } from 'zod'

const command = <Name extends string, Payload extends z.ZodType>(op: Name, payload: Payload) =>
  z.object({ op: z.literal(op), payload })

/** A change of a group, or of who is in it. */
export type GroupCommand = z.infer<typeof groupCommandSchema>
const groupCommandSchema = z.discriminatedUnion('op', [
  command('group.create', CreateGroupSchema),
  command('group.createFromCluster', CreateGroupFromClusterSchema),
  command('group.update', UpdateGroupSchema),
  command('group.delete', DeleteGroupSchema),
  command('group.addMember', AddGroupMemberSchema),
  command('group.removeMember', RemoveGroupMemberSchema),
  command('group.reorder', ReorderGroupsSchema),
])

export const GROUP_OPERATIONS: readonly string[] = groupCommandSchema.options.map(({ shape }) => shape.op.value)

/** Those that put one member into a group or take one out. Hundreds of these can wait. */
export const MEMBER_OPERATIONS: readonly string[] = ['group.addMember', 'group.removeMember']
export const isMemberChange = ({ op }: { op: string }) => MEMBER_OPERATIONS.includes(op)

/** Of a queued change; null when nobody understands it any more. */
export const parseGroupCommand = (queued: { op: string; payload: unknown }): GroupCommand | null =>
  groupCommandSchema.safeParse(queued).data ?? null

/** The server says with its acceptance which rows it has made of these. */
export const groupSuccessNeedsRecovery = ({ op }: GroupCommand) =>
  op === 'group.create' || op === 'group.createFromCluster' || op === 'group.addMember'

/** A membership, named by who is in what. */
export interface MemberSelector {
  listId: string
  contactId: string
}

export interface CommandTargets {
  groupIds: string[]
  /** Whether it is also about everybody who is in them. */
  isAboutMembers: boolean
  memberIds: string[]
  selector: MemberSelector | null
}

/** What a command is about. Ids are in lower case, each once. */
export function groupCommandTargets({ op, payload }: GroupCommand): CommandTargets {
  const targets = (groupIds: string[], more: Partial<CommandTargets> = {}) => ({
    groupIds: distinct(groupIds),
    isAboutMembers: false,
    memberIds: [],
    selector: null,
    ...more,
  })
  switch (op) {
    case 'group.create':
    case 'group.delete':
      return targets([payload.id], { isAboutMembers: true })
    case 'group.createFromCluster':
      return targets([payload.id], { isAboutMembers: true, memberIds: distinct(payload.members.map(({ id }) => id)) })
    case 'group.update':
      return targets([payload.id])
    case 'group.addMember': {
      const { id, listId, memberType, contactId } = payload
      const selector = memberType === 'contact' && contactId ? { listId, contactId } : null
      return targets([listId], { memberIds: distinct([id]), selector })
    }
    case 'group.removeMember': {
      const { memberId, selector = null } = payload
      return targets(selector ? [selector.listId] : [], { memberIds: distinct([memberId]), selector })
    }
    case 'group.reorder':
      return targets(payload.ids)
  }
}

export const distinct = (ids: readonly string[]) => [...new Set(ids.map(id => id.toLowerCase()))]
