import {
  CompleteTaskSchema,
  CreateTaskSchema,
  DeleteTaskSchema,
  UncompleteTaskSchema,
  UpdateTaskSchema,
} from '@zenqo/contracts/operations/tasks.ts'
import { v7 as newId } from 'uuid'
import { tasks } from '../../../schema/tables/notes-and-tasks/tasks.ts'
import { defineOperation, type LocalMutationContext, rowsOf } from '../operation.ts'
import { deleteRow, insertRow, updateRows } from '../write-rows.ts'

const taskRow = ({ id }: { id?: string | undefined }) => rowsOf('tasks', [id])

export const taskCreate = defineOperation({
  name: 'task.create',
  schema: CreateTaskSchema,
  targets: taskRow,
  async apply(context, payload) {
    const { id = newId(), taskType: _, ...task } = payload
    await insertRow(context, tasks, {
      id,
      title: task.title,
      description: task.description ?? null,
      priority: task.priority ?? 'none',
      due_at: task.dueAt ?? null,
      unified_contact_id: task.unifiedContactId ?? null,
      company_id: task.companyId ?? null,
      linked_entity_type: task.linkedEntityType ?? null,
      linked_entity_id: task.linkedEntityId ?? null,
      section: task.section ?? null,
      source: task.source ?? null,
      source_id: task.sourceId ?? null,
      labels: task.labels ?? [],
      mentions: task.mentions ?? [],
    })
    const { unifiedContactId, companyId, linkedEntityType, linkedEntityId, sourceId, section, ...always } = task
    const optional = { unifiedContactId, companyId, linkedEntityType, linkedEntityId, sourceId, section }
    const given = Object.fromEntries(Object.entries(optional).filter(([, value]) => value !== null))
    return { outboxPayload: { ...always, ...given, id }, value: { id } }
  },
})

export const taskUpdate = defineOperation({
  name: 'task.update',
  schema: UpdateTaskSchema,
  targets: taskRow,
  async apply(context, task) {
    await updateRows(context, tasks, [task.id], {
      title: task.title,
      description: task.description,
      due_at: task.dueAt,
      priority: task.priority,
      unified_contact_id: task.unifiedContactId,
      company_id: task.companyId,
      labels: task.labels,
      mentions: task.mentions,
      section: task.section,
      sort_order: task.sortOrder,
      status: task.status,
      ...completionBy(task.status, context),
    })
    return { outboxPayload: task, value: { id: task.id } }
  },
})

/** A waiting or cancelled task leaves `completed` as it is. */
function completionBy(status: string | undefined, { intentCreatedAt }: LocalMutationContext) {
  if (status === 'completed') return { completed: true, completed_at: new Date(intentCreatedAt) }
  if (status === 'todo' || status === 'in_progress') return { completed: false, completed_at: null }
  return {}
}

const setDone = (name: string, schema: typeof CompleteTaskSchema, status: 'completed' | 'todo') =>
  defineOperation({
    name,
    schema,
    targets: taskRow,
    async apply(context, payload) {
      await updateRows(context, tasks, [payload.id], { status, ...completionBy(status, context) })
      return { outboxPayload: payload, value: { id: payload.id } }
    },
  })

export const taskComplete = setDone('task.complete', CompleteTaskSchema, 'completed')
export const taskUncomplete = setDone('task.uncomplete', UncompleteTaskSchema, 'todo')

export const taskDelete = defineOperation({
  name: 'task.delete',
  schema: DeleteTaskSchema,
  targets: taskRow,
  async apply(context, payload) {
    await deleteRow(context, tasks, payload.id)
    return { outboxPayload: payload, value: { id: payload.id } }
  },
})
