/*
 * Draws the page of one group and owns the state that its pieces share: the tab, the open dialog
 * and the error of the last delete. The top bar asks for a dialog by name, and the sheet or dialog
 * with that name opens. Those layers exist only while there is a group; without one, the body
 * tells whether it is loading, failed or gone.
 */
import { useDispatchDeleteGroup } from '@zenqo/hooks/local-actions/groups.ts'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { useLayoutEffect, useState } from 'react'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { GROUPS_HREF } from '../../navigation/addresses.ts'
import { readyOutcome, usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { useLocalRouter } from '../../navigation/router.ts'
import { CreateGroupDialog } from '../create/create-group-dialog.tsx'
import { useGroup } from '../data/use-group.ts'
import { useScopeGuard } from '../data/use-scope-guard.ts'
import { ErrorLine } from '../list/error-line.tsx'
import { GroupsLoadingRows, RetryState } from '../list/list-states.tsx'
import { AddPeopleSheet } from '../picker/add-people-sheet.tsx'
import { GroupTabs, type GroupTab } from './group-tabs.tsx'
import { type GroupDialog, GroupTopBar } from './group-top-bar.tsx'
import { RenameGroupDialog } from './rename-group-dialog.tsx'

export function GroupDetail({ id }: { id: string }) {
  const router = useLocalRouter()
  const { isCurrent } = useScopeGuard()
  const deleteGroup = useDispatchDeleteGroup()
  const { group, ...read } = useGroup(id)
  // Undefined means that there is no fill turn. An empty instruction still counts as one, because
  // the tabs compare with undefined.
  const fillInstruction = useAgentChatSelector(state => state.groupFillTurns[id]?.instruction)
  const [tab, setTab] = useState<GroupTab>('people')
  const [dialog, setDialog] = useState<GroupDialog | null>(null)
  const [actionError, setActionError] = useState<string | null>(null)
  // Ready as soon as there is a group or an error to show, or when the read has ended with
  // neither, which is the case of a missing group.
  usePrimaryViewReady(Boolean(group || read.error) || !read.isLoading, readyOutcome(group !== null, read.error))
  // A retained page must not come back with a dialog open.
  useLayoutEffect(() => () => setDialog(null), [])

  const close = () => setDialog(null)
  // Every change that a layer reports closes it, whatever the value, since opening goes through
  // the top bar alone.
  const control = (name: GroupDialog) => ({ open: dialog === name, onOpenChange: close })

  // Closes the dialog first, so that a failure is read in the line under the top bar. Clearing the
  // old error keeps it from standing there during a new attempt.
  async function confirmDelete() {
    close()
    setActionError(null)
    const result = await deleteGroup(id)
    // The account can change during the wait. This `isCurrent` comes from the render that began
    // the delete, so it compares that scope with the latest one, and a late result neither moves
    // the new account's page nor puts an error on it.
    if (!isCurrent()) return
    if (result.ok) router.replace(GROUPS_HREF)
    else setActionError(result.message || 'Could not delete group')
  }

  return (
    <section aria-label={group?.name ?? 'Group'} className="flex h-full flex-col">
      <GroupTopBar group={group} tab={tab} onTab={setTab} onOpen={setDialog} />
      <ErrorLine error={actionError} className="px-6 pt-3" />
      <div className="min-h-0 flex-1">
        {group ? (
          <GroupTabs group={group} tab={tab} hasFillTurn={fillInstruction !== undefined} />
        ) : (
          <MissingGroup {...read} />
        )}
      </div>
      {group && (
        <>
          <AddPeopleSheet
            {...control('add-people')}
            groupId={id}
            groupName={group.name}
            memberCount={group.memberCount}
            memberLimit={group.memberLimit}
          />
          <CreateGroupDialog {...control('fill')} group={group} initialInstruction={fillInstruction ?? ''} />
          <RenameGroupDialog {...control('rename')} id={id} name={group.name} />
          <ConfirmDialog
            open={dialog === 'delete'}
            danger
            title={`Delete "${group.name}"?`}
            description="Contacts stay in your network."
            confirmLabel="Delete"
            onConfirm={() => void confirmDelete()}
            onCancel={close}
          />
        </>
      )}
    </section>
  )
}

/**
 * The error is tested before loading, so the retry stays on offer when both are set. With neither,
 * the read is over and found no group.
 */
function MissingGroup({ error, isLoading, retry }: Omit<ReturnType<typeof useGroup>, 'group'>) {
  if (error)
    return <RetryState title="Group could not load" body="Try loading your saved group again." onRetry={retry} />
  if (isLoading) return <GroupsLoadingRows label="Loading group" leading="portrait" />
  return (
    <EmptyState
      variant="idle"
      icon={SEMANTIC_ICONS['navigation.groups']}
      title="This group is no longer available"
      body="Your people are still in your network."
    />
  )
}
