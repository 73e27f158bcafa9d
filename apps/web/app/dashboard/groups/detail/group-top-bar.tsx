/*
 * Draws the bar above a group, with the way back, the tab strip and the actions. It keeps no tab
 * or dialog state: choices go up through `onTab` and `onOpen`, and the page answers with new
 * props. The bar also stands there without a group, but its two action buttons are then disabled,
 * because the dialogs need one.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { GROUPS_HREF } from '../../navigation/addresses.ts'
import { PageBack } from '../../navigation/page-back.tsx'
import { SectionTabs } from '../../pieces/section-tabs.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'
import type { Group } from '../data/use-group.ts'
import { GroupHeaderButton } from '../list/group-header-button.tsx'
import type { GroupTab } from './group-tabs.tsx'

const FillGlyph = SEMANTIC_ICONS['status.ai']
const RenameGlyph = SEMANTIC_ICONS['action.edit']
const DeleteGlyph = SEMANTIC_ICONS['action.delete']
/**
 * The ids must be `GroupTab` values. `onTab` gets them back through a cast, so the compiler
 * wouldn't notice a wrong one.
 */
const TABS = [
  { id: 'people', label: 'People' },
  { id: 'activity', label: 'Activity' },
]

/**
 * The page holds one of these names or null, so two dialogs can't be open at once.
 */
export type GroupDialog = 'add-people' | 'fill' | 'rename' | 'delete'

export interface GroupTopBarProps {
  /**
   * Null while the group loads, after a failed read and when the group is gone.
   */
  group: Group | null
  tab: GroupTab
  onTab: (tab: GroupTab) => void
  onOpen: (dialog: GroupDialog) => void
}

/**
 * Rename shows only if the identity is `ordinary` and `isSaved` is false, so a `top_20` or
 * `nurture` group doesn't offer it. Filling and deleting don't depend on the identity.
 */
export const GroupTopBar = ({ group, tab, onTab, onOpen }: GroupTopBarProps) => (
  <TopBar leading>
    <PageBack parentHref={GROUPS_HREF} parentLabel="Groups" />
    <SectionTabs ariaLabel="Group" tabs={TABS} activeId={tab} onChange={id => onTab(id as GroupTab)} />
    <div className="ml-auto flex gap-1">
      <GroupHeaderButton
        label="Add people"
        Icon={SEMANTIC_ICONS['action.add']}
        disabled={!group}
        onClick={() => onOpen('add-people')}
      />
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <GroupHeaderButton label="More" Icon={SEMANTIC_ICONS['action.more']} disabled={!group} />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={() => onOpen('fill')}>
            <FillGlyph size={16} />
            Ask Qiro to fill it
          </DropdownMenuItem>
          {group?.identity === 'ordinary' && !group.isSaved && (
            <DropdownMenuItem onSelect={() => onOpen('rename')}>
              <RenameGlyph size={16} />
              Rename
            </DropdownMenuItem>
          )}
          <DropdownMenuItem className="text-danger" onSelect={() => onOpen('delete')}>
            <DeleteGlyph size={16} />
            Delete
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  </TopBar>
)
