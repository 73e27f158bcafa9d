/*
 * Builds the groups page from two sources: the hub's group lists and the context's clusters, which
 * become suggestions. HubBody receives both and decides whether the buttons, notices and
 * suggestions passed as its children appear at all. Picking people by hand creates the group first
 * and then opens the picker on it, while taking a suggestion creates a group and hides that
 * suggestion. Both go through one busy flag, so either one disables the buttons of both while it
 * runs.
 */
import type { GroupCluster } from '@zenqo/contracts/group-context.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { readyOutcome, usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { Page } from '../../pieces/page.tsx'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import { useBusy } from '../../pieces/use-busy.ts'
import { CreateGroupDialog } from '../create/create-group-dialog.tsx'
import { DEFAULT_GROUP_NAME } from '../create/group-name.ts'
import { Suggestions } from '../create/suggestions.tsx'
import { type TargetGroup, useGroupCreation } from '../create/use-group-creation.ts'
import { useGroupContext } from '../data/use-group-context.ts'
import { useGroup } from '../data/use-group.ts'
import type { IsCurrent } from '../data/use-scope-guard.ts'
import { GroupHeaderButton } from '../list/group-header-button.tsx'
import { AddPeopleSheet } from '../picker/add-people-sheet.tsx'
import { HubBody } from './hub-body.tsx'
import { useHub } from './use-hub.ts'

export function GroupsShell({ isCurrent }: { isCurrent: IsCurrent }) {
  const hub = useHub()
  const context = useGroupContext()
  const { create, takeSuggestion } = useGroupCreation(isCurrent, toast.error)
  const { busy: taking, run } = useBusy()
  const [showCreate, setShowCreate] = useState(false)
  // Holds the new group while its picker is open. It is set only after creation has finished,
  // because the picker needs the id of a group to add people to.
  const [picker, setPicker] = useState<TargetGroup | null>(null)
  // Keys of the suggestions already turned into groups. They are filtered out here because the
  // context's clusters may still contain them; the create dialog gets the unfiltered list.
  const [taken, setTaken] = useState<readonly string[]>([])
  const clusters = context.data?.clusters ?? []
  const { items, isLoading, error } = hub.ordinary
  // Rows already on hand count as ready even during a reload, and an error also ends the wait, so
  // a failed load doesn't leave the view pending.
  usePrimaryViewReady(!isLoading || items.length > 0 || Boolean(error), readyOutcome(items.length > 0, error))

  const openCreate = () => setShowCreate(true)
  const pickPeople = () =>
    void run(async () => setPicker(await create({ id: newId(), name: DEFAULT_GROUP_NAME, generateName: true })))
  const take = (cluster: GroupCluster) =>
    void run(async () => {
      const group = await takeSuggestion(newId(), cluster)
      // A creation that gives no group leaves the suggestion in place, so it can be taken again.
      if (group) setTaken(keys => [...keys, cluster.key])
    })

  return (
    <Page
      title="Groups"
      trailing={<GroupHeaderButton label="New group" Icon={SEMANTIC_ICONS['action.add']} onClick={openCreate} />}
    >
      <HubBody hub={hub} context={context}>
        {hub.isUntouched && (
          <Button variant="secondary" disabled={taking} className="mx-6 mt-4" onClick={pickPeople}>
            I'll pick people myself
          </Button>
        )}
        {hub.error && (
          <RetryNotice role="status" retryLabel="Retry groups" onRetry={hub.retry}>
            Groups could not refresh.
          </RetryNotice>
        )}
        <Suggestions
          clusters={clusters.filter(({ key }) => !taken.includes(key))}
          disabled={taking}
          onTake={take}
          className="px-6 pt-6"
        >
          <Button variant="tertiary" onClick={openCreate}>
            Ask Qiro for another
          </Button>
        </Suggestions>
        {context.error && (
          <RetryNotice retryLabel="Retry" onRetry={context.retry}>
            {context.error}
          </RetryNotice>
        )}
      </HubBody>
      <CreateGroupDialog open={showCreate} onOpenChange={setShowCreate} clusters={clusters} />
      {picker && <NewGroupPicker created={picker} onClose={() => setPicker(null)} />}
    </Page>
  )
}

function NewGroupPicker({ created, onClose }: { created: TargetGroup; onClose: () => void }) {
  const { group, isLoading, error } = useGroup(created.id)
  // A finished lookup without a group or an error means that the group is gone, so the sheet goes
  // too. While loading or after an error it stays.
  if (!group && !isLoading && !error) return null
  // Until the group is read, the created name and limit stand in, with the member count null for
  // unknown rather than zero.
  const { name, memberCount, memberLimit } = group ?? { ...created, memberCount: null }
  return (
    <AddPeopleSheet
      open
      onOpenChange={onClose}
      groupId={created.id}
      groupName={name}
      memberCount={memberCount}
      memberLimit={memberLimit}
    />
  )
}
