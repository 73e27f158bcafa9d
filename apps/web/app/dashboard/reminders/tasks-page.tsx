import { useEffect, useState } from 'react'
import { REMINDERS_HREF } from '../navigation/addresses.ts'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { useRouteStateRegistration } from '../navigation/route-state.ts'
import { useLocalRouter, useSearchParams } from '../navigation/router.ts'
import { HeaderSearchTrigger } from '../pieces/header-search-trigger.tsx'
import { SectionTabs } from '../pieces/section-tabs.tsx'
import { TopBar } from '../pieces/top-bar.tsx'
import type { OpenedLink } from './tasks/task-link.ts'
import { isTaskTab, TASK_TABS, type TaskTab } from './tasks/task-tabs.ts'
import { TaskView } from './tasks/task-view.tsx'

const HIGHLIGHT_MS = 2000

export default function TasksPage() {
  const [tab, setTab] = useState<TaskTab>('active')
  const chooseTab = (id: unknown) => isTaskTab(id) && setTab(id)
  useRouteStateRegistration({ key: 'reminders.tab', capture: () => tab, restore: chooseTab })

  // Kept here and not in a tab's view, or the first visit of each tab would follow the link again.
  const [link, setLink] = useState<(OpenedLink & { visit: string }) | null>(null)
  const { key: visit, replace } = useLocalRouter()
  const askedId = useSearchParams().get('task')?.toLowerCase()
  const linkedId = link?.taskId ?? askedId ?? null
  const [highlightedId, setHighlightedId] = useState<string | null>(null)
  if (link && link.visit !== visit) setLink(null)
  function showLink(opened: OpenedLink) {
    setLink({ ...opened, visit })
    // Otherwise the task would open again with the next visit to the page.
    replace(REMINDERS_HREF, { scroll: false })
    setTab(opened.tab)
    setHighlightedId(opened.taskId)
  }
  useEffect(() => {
    if (!highlightedId) return
    const timer = setTimeout(() => setHighlightedId(null), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [highlightedId])

  return (
    <section aria-label="Reminders" className="flex h-full flex-col">
      <TopBar>
        <h1 className="sr-only">Reminders</h1>
        <SectionTabs
          ariaLabel="Reminders views"
          tabs={TASK_TABS}
          activeId={tab}
          onChange={chooseTab}
          className="flex-1"
        />
        <HeaderSearchTrigger />
      </TopBar>
      <div className="min-h-0 flex-1">
        <RetainedViews activeKey={tab} securityKey={null}>
          <TaskView
            tab={tab}
            linkedId={linkedId}
            onLinkOpened={link ? null : showLink}
            notice={link?.tab === tab ? link.notice : null}
            highlightedId={highlightedId}
          />
        </RetainedViews>
      </div>
    </section>
  )
}
