import { type ReactNode, useState } from 'react'
import { SectionTabs } from '../../pieces/section-tabs.tsx'
import { type InboxTab, InboxTabMenu, type TabCommands } from './inbox-tab-menu.tsx'

const COPY = { label: 'Split inboxes', hint: 'Right-click to move or remove' }

export interface InboxTabsProps extends TabCommands {
  tabs: readonly InboxTab[]
  /** In the order of the tabs. */
  unread?: readonly number[]
  activeId: string
  onChange: (tabId: string) => void
  trailing?: ReactNode
}

export const inboxTabOf = ({ slug, name }: { slug: string; name: string }): InboxTab => ({
  id: `split:${slug}`,
  slug,
  label: name,
})

export function InboxTabs({ tabs, unread = [], activeId, onChange, onMove, onRemove, trailing }: InboxTabsProps) {
  const [menuId, setMenuId] = useState<string | null>(null)
  return (
    <SectionTabs
      ariaLabel={COPY.label}
      activeId={activeId}
      onChange={onChange}
      onTabContextMenu={setMenuId}
      trailing={trailing}
      tabs={tabs.map((tab, index) => ({
        id: tab.id,
        label: tab.label,
        count: unread[index] ?? 0,
        title: COPY.hint,
        menu: (
          <InboxTabMenu
            tab={tab}
            index={index}
            total={tabs.length}
            open={menuId === tab.id}
            onOpenChange={open => open || setMenuId(last => (last === tab.id ? null : last))}
            onMove={onMove}
            onRemove={onRemove}
          />
        ),
      }))}
    />
  )
}
