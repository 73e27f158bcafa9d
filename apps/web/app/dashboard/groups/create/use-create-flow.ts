import type { GroupCluster } from '@zenqo/contracts/group-context.ts'
import { useDispatchDeleteGroup } from '@zenqo/hooks/local-actions/groups.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { useAgentChatDispatch } from '../../chat-session/use-agent-chat.ts'
import { groupHref } from '../../navigation/addresses.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { useBusy } from '../../pieces/use-busy.ts'
import { dispatchOpenAgentPanel } from '../../shell-signals/agent-panel.ts'
import { useScopeGuard } from '../data/use-scope-guard.ts'
import { hasMembers } from '../has-members.ts'
import { groupNameFrom } from './group-name.ts'
import { type TargetGroup, useGroupCreation } from './use-group-creation.ts'

export interface CreateFlowOptions {
  open: boolean
  close: () => void
  /** Fills this group instead of creating one. */
  existing: TargetGroup | undefined
  initialInstruction: string
}

/** The state of the create dialog, and its three ways to a group. */
export function useCreateFlow({ open, existing, initialInstruction, ...options }: CreateFlowOptions) {
  const router = useLocalRouter()
  const chat = useAgentChatDispatch()
  const { db } = useLocalDb()
  const deleteGroup = useDispatchDeleteGroup()
  const { isCurrent } = useScopeGuard()
  const { busy, run } = useBusy()
  const [typed, setDescription] = useUnsavedInput<string>(`group-description.${existing?.id ?? 'new'}`)
  const description = typed ?? initialInstruction
  const [error, setError] = useState<string | null>(null)
  const [picking, setPicking] = useState<TargetGroup | null>(null)
  // One id for each opening, so that a retry names the same row.
  const [reservedId, setReservedId] = useState(() => newId())
  const { create, takeSuggestion } = useGroupCreation(isCurrent, setError)

  const [wasOpen, setWasOpen] = useState(open)
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) {
      setError(null)
      setReservedId(newId())
    }
  }

  const isBlank = description.trim() === ''
  const newGroup = { id: reservedId, name: groupNameFrom(description) }

  /** Closes the dialog and goes on with what `prepare` returns, unless that failed. */
  const attempt = <Result>(prepare: () => Promise<Result | null>, proceed: (result: Result) => void) =>
    void run(async () => {
      setError(null)
      const result = await prepare()
      if (!result) return
      setDescription(null)
      options.close()
      proceed(result)
    })

  function askQiro({ id, name }: TargetGroup) {
    chat.newConversation()
    chat.sendMessage(description, {
      pageContext: 'other',
      pageEntityRef: { kind: 'group', id, label: name },
      groupCreation: { groupId: id, name },
    })
    dispatchOpenAgentPanel({ source: 'ask-ai' })
    router.push(groupHref(id))
  }

  async function closePicker() {
    if (!picking) return
    setPicking(null)
    const keepsGroup = existing !== undefined || !db || (await hasMembers(db, picking.id))
    if (!isCurrent()) return
    if (keepsGroup) return router.push(groupHref(picking.id))
    const result = await deleteGroup(picking.id)
    if (!result.ok && isCurrent()) toast.error(result.message || 'Could not delete group')
  }

  return {
    description,
    setDescription,
    busy,
    error,
    canSend: !isBlank && !busy,
    /** The group whose people picker is open. An existing group's count stays live. */
    picking: picking && (existing ?? picking),
    closePicker: () => void closePicker(),
    send() {
      if (!isBlank) attempt(async () => existing ?? create({ ...newGroup, draft: true }), askQiro)
    },
    // No draft: the server discards drafts that look empty, and the people may reach it later than the group.
    pickPeople: () => attempt(async () => existing ?? create({ ...newGroup, generateName: isBlank }), setPicking),
    take: (cluster: GroupCluster) =>
      attempt(
        () => takeSuggestion(reservedId, cluster),
        ({ id }) => router.push(groupHref(id)),
      ),
  }
}
