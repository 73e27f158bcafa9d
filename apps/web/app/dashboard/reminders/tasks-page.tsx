import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { type Task, taskDisplay } from '@zenqo/local-db/display/task.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { LiveList } from '../lists/live-list.tsx'
import { GlyphTile } from '../pieces/glyph-tile.tsx'
import { Page } from '../pieces/page.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'
import { TaskComposer } from './task-composer.tsx'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { HoverTask } from '../rail/hover.tsx'

const TASKS_QUERY: ListQuery<Row> = {
  from: ({ userId, workspaceId }) =>
    sql`FROM tasks WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND completed = false`,
  rows: (from, page) => sql`SELECT * ${from} ORDER BY due_at NULLS LAST, created_at DESC, id ${page}`,
}

const COPY = { title: 'Reminders', due: 'Due ' }
const EMPTY = {
  icon: SEMANTIC_ICONS['navigation.tasks'],
  title: 'No active reminders.',
  body: 'Your reminders appear here.',
}

function TaskRow({ task }: { task: Task }) {
  const { select } = useContextPanelDispatch()
  const { id, title, description, dueAt } = task
  return (
    <HoverTask taskId={id} known={task}>
      <RecordRow
        onActivate={() => select({ type: 'task', taskId: id, source: 'tasks-shell', known: task })}
        leading={<GlyphTile icon={EMPTY.icon} />}
        name={title}
        line={description}
        trailing={
          dueAt && (
            <>
              {COPY.due}
              <Time iso={dueAt} mode="date" />
            </>
          )
        }
      />
    </HoverTask>
  )
}

const renderTask = (task: Task) => <TaskRow task={task} />

const TasksPage = () => (
  <Page title={COPY.title} trailing={<SearchButton />}>
    <div className="flex h-full flex-col">
      <div className="px-6 pt-4 pb-1">
        <TaskComposer />
      </div>
      <div className="min-h-0 flex-1">
        <LiveList
          ariaLabel={COPY.title}
          name="reminders.active"
          query={TASKS_QUERY}
          acquisitions={tableAcquisitions('tasks')}
          read={taskDisplay}
          renderRow={renderTask}
          empty={EMPTY}
        />
      </div>
    </div>
  </Page>
)
export default TasksPage
