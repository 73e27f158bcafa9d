/*
 * Shows the workspace and lets those who may rename it edit its name, either as a short block or
 * as a full page with its members. Both layouts get the same `field`, built here from the form
 * store, so the rules for editing are in one place. Saving runs through Enter or through the save
 * controller, with which the section registers its dirty state, `save` and `discard`.
 */
import { WORKSPACE_NAME_MAX, type WorkspaceSettings } from '@zenqo/contracts/settings/workspace.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useId } from 'react'
import { settingsHref } from '../../navigation/addresses.ts'
import { SettingsGroup, SettingsRow } from '../../pieces/settings-rows.tsx'
import { useRegisterSaveController } from '../frame/save-controller.tsx'
import { useSettingsViewReady, useWhenShown } from '../frame/settings-panel.tsx'
import { InlineInput, type InlineInputProps } from '../parts/inline-input.tsx'
import { ErrorLine, Note, StatusLine } from '../parts/notices.tsx'
import { LinkRow, RowValue } from '../parts/rows.tsx'
import { useViewStore } from '../store/use-view-store.ts'
import { createWorkspaceForm } from './workspace-form.ts'
import { WorkspaceMembers } from './workspace-members.tsx'

const COPY = {
  loading: 'Loading your workspace…',
  reload: 'Reload saved details',
  ownerOnly: 'Only the workspace owner can rename it.',
  workspace: 'Workspace',
  name: 'Name',
  members: 'Members',
  justYou: 'Just you',
  workspaceName: 'Workspace name',
  savedAs: (name: string) => `Saved as ${name}`,
  type: 'Type',
  personal: 'Personal workspace',
  team: 'Team workspace',
  created: 'Created',
}

/** The workspace subpage, or with `compact` the block at the top of the Account page. */
export function WorkspaceSection({ compact = false }: { compact?: boolean }) {
  const [{ workspace, name, saving, error }, form] = useViewStore(createWorkspaceForm)
  const isDirty = form.isDirty()
  const fieldId = useId()
  // The other layout may have renamed the workspace meanwhile.
  useWhenShown(form.load)
  useRegisterSaveController({ isDirty, saving, save: form.save, discard: form.discard })
  // The compact block passes false, so it does not declare the page around it ready. A failed
  // first load counts as ready with an error, but once there is a workspace a later error leaves
  // it at 'content'.
  useSettingsViewReady(!compact && (workspace !== null || error !== null), workspace ? 'content' : 'error')

  if (!workspace) {
    // The retry here is for a first load that failed. Later errors appear above the layout
    // instead, so the draft stays in view.
    return error ? <ErrorLine onRetry={form.load}>{error}</ErrorLine> : <StatusLine>{COPY.loading}</StatusLine>
  }
  const field: InlineInputProps = {
    id: fieldId,
    value: name,
    isSaved: !isDirty,
    maxLength: WORKSPACE_NAME_MAX,
    disabled: !workspace.canRename || saving,
    onChange: event => form.setName(event.target.value),
    // Enter also confirms a word in an input method, for example for Japanese, and `isComposing`
    // keeps that from saving half a name.
    onKeyDown: event => event.key === 'Enter' && isDirty && !event.nativeEvent.isComposing && void form.save(),
  }
  // Both are components defined outside this one. One created during render would be a new type
  // each time, and React would mount the input anew and lose its focus at every letter.
  const Layout = compact ? WorkspaceSettingsSummary : WorkspaceDetails
  return (
    <div>
      {error && (
        <ErrorLine className="mb-4" retryLabel={COPY.reload} disabled={saving} onRetry={form.load}>
          {error}
        </ErrorLine>
      )}
      <Layout workspace={workspace} field={field} />
      {!workspace.canRename && <Note className="mt-3">{COPY.ownerOnly}</Note>}
    </div>
  )
}

interface LayoutProps {
  workspace: WorkspaceSettings
  field: InlineInputProps
}

/**
 * "Just you" needs both a single member and that member to be the current user. Otherwise the
 * number is shown, such as 3.
 */
const WorkspaceSettingsSummary = ({ workspace: { members }, field }: LayoutProps) => (
  <SettingsGroup title={COPY.workspace}>
    <SettingsRow icon="status.organization" label={COPY.name} htmlFor={field.id}>
      <InlineInput {...field} />
    </SettingsRow>
    <LinkRow href={settingsHref('account/workspace')} icon="status.people" label={COPY.members}>
      <RowValue>{members.length === 1 && members[0]?.isCurrent ? COPY.justYou : members.length}</RowValue>
    </LinkRow>
  </SettingsGroup>
)

/**
 * "Saved as" shows the server's name, not the draft. After a reload beneath an edit the field can
 * read "Dock" while this reads "Saved as Quay".
 */
const WorkspaceDetails = ({ workspace, field }: LayoutProps) => (
  <>
    <SettingsGroup>
      <SettingsRow label={COPY.workspaceName} description={COPY.savedAs(workspace.name)} htmlFor={field.id}>
        <InlineInput {...field} />
      </SettingsRow>
      <SettingsRow label={COPY.type}>
        <RowValue>{workspace.isPersonal ? COPY.personal : COPY.team}</RowValue>
      </SettingsRow>
      <SettingsRow label={COPY.created}>
        <RowValue>
          <Time iso={workspace.createdAt} mode="dateLong" />
        </RowValue>
      </SettingsRow>
    </SettingsGroup>
    <WorkspaceMembers members={workspace.members} />
  </>
)
