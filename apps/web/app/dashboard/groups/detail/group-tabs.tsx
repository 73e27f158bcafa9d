/*
 * Lays out the heading and the content of the active tab for a loaded group. The scroll body hands
 * its element down to the lists, which pass it to their windows, so heading and rows scroll as
 * one. The member count and the fill turn decide whether a list, an empty text or nothing stands
 * below the heading.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RetainedViews } from '../../navigation/retained-views.tsx'
import type { Group } from '../data/use-group.ts'
import { GroupIdentityMark } from '../group-identity-mark.tsx'
import { groupPageCount } from '../list/count-copy.ts'
import { ScrollBody } from '../list/scroll-body.tsx'
import { GroupActivityEmpty, GroupActivityTab } from './group-activity-tab.tsx'
import { GroupMembersList } from './group-members-list.tsx'

const PeopleGlyph = SEMANTIC_ICONS['status.people']
/**
 * Looked up by `group.identity` for the text of an empty people tab, so each identity needs an
 * entry.
 */
const GROUP_PURPOSE = {
  top_20: 'The people who can vouch for you, and the ones you would vouch for.',
  nurture: 'The people you are deliberately warming.',
  ordinary: 'No one in this group yet.',
}

/**
 * The value also ends up in element ids: `people` gives the panel `tabpanel-people`, labelled by
 * `tab-people`, an id that the tab strip has to supply.
 */
export type GroupTab = 'people' | 'activity'

export interface GroupTabsProps {
  group: Group
  tab: GroupTab
  /** Whether Qiro was asked to fill the group. */
  hasFillTurn: boolean
}

/** Each tab scrolls by itself, with the heading, so that it keeps its own scroll position. */
export const GroupTabs = (props: GroupTabsProps) => (
  <RetainedViews activeKey={props.tab} securityKey={props.group.id}>
    <ScrollBody>
      {scrollParent => (
        <>
          <GroupHeading group={props.group} />
          <div role="tabpanel" id={`tabpanel-${props.tab}`} aria-labelledby={`tab-${props.tab}`}>
            <TabContent {...props} scrollParent={scrollParent} />
          </div>
        </>
      )}
    </ScrollBody>
  </RetainedViews>
)

/**
 * An ordinary group is kept away from the mark, which would draw its "Intro" seal for a kind it
 * doesn't know.
 */
const GroupHeading = ({ group }: { group: Group }) => (
  <header className="px-6 pt-5 pb-4">
    <div className="flex items-center gap-2.5">
      <h1 className="page-title min-w-0 wrap-anywhere">{group.name}</h1>
      {group.identity !== 'ordinary' && <GroupIdentityMark kind={group.identity} size={20} />}
    </div>
    <p className="type-secondary mt-1.5 flex items-center gap-1.5 text-ink-3">
      <PeopleGlyph aria-hidden="true" size={14} />
      {groupPageCount(group)}
    </p>
  </header>
)

function TabContent({ group, tab, hasFillTurn, scrollParent }: GroupTabsProps & { scrollParent: HTMLElement | null }) {
  const isEmpty = group.memberCount === 0
  if (tab === 'activity') {
    // Without members the activity tab isn't mounted, so no activity is read.
    return isEmpty ? <GroupActivityEmpty /> : <GroupActivityTab groupId={group.id} scrollParent={scrollParent} />
  }
  // Keeps "No one in this group yet." off the page when a fill was asked for. Once the count goes
  // from 0 to 1, the list appears.
  if (isEmpty && hasFillTurn) return null
  return <GroupMembersList groupId={group.id} emptyText={GROUP_PURPOSE[group.identity]} scrollParent={scrollParent} />
}
