import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { type Task, taskDisplay } from '@zenqo/local-db/display/task.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { LiveList } from '../lists/live-list.tsx'
import { GlyphTile } from '../pieces/glyph-tile.tsx'
import { Page } from '../pieces/page.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'

const FROM = 'FROM tasks WHERE user_id = $1 AND workspace_id = $2 AND completed = false'
const TASKS_SQL = `SELECT * ${FROM} ORDER BY due_at NULLS LAST, created_at DESC, id LIMIT $3 OFFSET $4`
const TASKS_TOTAL_SQL = `SELECT count(*)::int AS total ${FROM}`

const COPY = { title: 'Reminders', due: 'Due ' }
const EMPTY = {
  icon: SEMANTIC_ICONS['navigation.tasks'],
  title: 'No active reminders.',
  body: 'Your reminders appear here.',
}

const renderTask = ({ title, description, dueAt }: Task) => (
  <RecordRow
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
)

const TasksPage = () => (
  <Page title={COPY.title} trailing={<SearchButton />}>
    <LiveList
      ariaLabel={COPY.title}
      name="reminders.active"
      sql={TASKS_SQL}
      totalSql={TASKS_TOTAL_SQL}
      acquisitions={tableAcquisitions('tasks')}
      read={taskDisplay}
      renderRow={renderTask}
      empty={EMPTY}
    />
  </Page>
)
export default TasksPage
