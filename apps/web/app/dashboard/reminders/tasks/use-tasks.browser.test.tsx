import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { selectTaskTab, TASK_TABS } from './task-tabs.ts'
import { useTasks } from './use-tasks.ts'

const NO_SNOOZES = new Set<string>()
let page: Awaited<ReturnType<typeof openTestPage>>
beforeAll(async () => {
  page = await openTestPage()
  await page.engine.query(
    `INSERT INTO tasks (id, user_id, workspace_id, title, status, completed, due_at)
     SELECT gen_random_uuid(), $1, $2, status, status, status = 'completed', now() + hours * interval '1 hour'
     FROM (VALUES ('waiting', -1), ('todo', -1), ('waiting', 1), ('completed', -1)) AS task (status, hours),
       generate_series(1, 5)`,
    [page.userId, page.workspaceId],
  )
})
afterAll(() => page.close())

test.each(TASK_TABS)('$label lists its own tasks, though many others are newer', async ({ id: tab }) => {
  const nowMs = Date.now()
  const view = page.use(useTasks, { limit: 5, tab, nowMs, linkedId: null })
  await expect.poll(() => selectTaskTab(view.result.tasks, tab, NO_SNOOZES, nowMs)).toHaveLength(5)
})
