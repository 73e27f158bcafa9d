import { z } from 'zod'
import { units, uuid } from '../fields.ts'
import { MentionEntrySchema, moment, rowId } from './shared-fields.ts'

export const TaskPrioritySchema = z.enum(['none', 'low', 'medium', 'high', 'urgent'])
export const TaskStatusSchema = z.enum(['todo', 'in_progress', 'waiting', 'completed', 'cancelled'])
export const TaskMentionSchema = MentionEntrySchema

const title = z
  .string()
  .min(1, 'A reminder needs some text.')
  .check(units(0, 500, 'A reminder can have at most 500 characters.'))
const text = z.string().nullable().optional()
const subject = { unifiedContactId: uuid.nullable().optional(), companyId: uuid.nullable().optional() }

export const CreateTaskSchema = z.object({
  id: uuid.optional(),
  title,
  description: text,
  dueAt: moment.optional(),
  priority: TaskPrioritySchema.optional(),
  ...subject,
  labels: z.array(z.string()).optional(),
  mentions: z.array(TaskMentionSchema).optional(),
  taskType: text,
  linkedEntityType: text,
  linkedEntityId: uuid.nullable().optional(),
  source: z.string().optional(),
  sourceId: text,
  section: text,
})
export const UpdateTaskSchema = z.object({
  id: uuid,
  title: title.optional(),
  description: text,
  /** Null clears it. */
  dueAt: z.union([z.null(), moment]).optional(),
  status: TaskStatusSchema.optional(),
  priority: TaskPrioritySchema.optional(),
  ...subject,
  labels: z.array(z.string()).nullable().optional(),
  mentions: z.array(TaskMentionSchema).optional(),
  section: text,
  sortOrder: z.int().min(0).optional(),
})
export const DeleteTaskSchema = rowId
export const CompleteTaskSchema = rowId
export const UncompleteTaskSchema = rowId
