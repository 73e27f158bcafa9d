/*
 * Creates, completes, reopens and deletes tasks, and creates, cancels and reschedules snoozes.
 * Where an id is all that a change needs, the screen passes it as a plain string.
 */
import type { CreateTaskSchema } from '@zenqo/contracts/operations/tasks.ts'
import { v7 as newId } from 'uuid'
import type { z } from 'zod'
import { dispatcher, plainDispatcher } from './dispatcher.ts'

const row = (id: string) => ({ id })

/**
 * The id is made before the change is sent, so a screen can also choose it beforehand and pass it
 * in.
 */
export const useDispatchCreateTask = dispatcher(
  ({ taskCreate }) => taskCreate,
  ({ id = newId(), ...task }: z.input<typeof CreateTaskSchema>) => ({ id, ...task }),
)
export const useDispatchCompleteTask = dispatcher(({ taskComplete }) => taskComplete, row)
export const useDispatchUncompleteTask = dispatcher(({ taskUncomplete }) => taskUncomplete, row)
export const useDispatchDeleteTask = dispatcher(({ taskDelete }) => taskDelete, row)

export const useDispatchSnoozeCreate = plainDispatcher(({ snoozeCreate }) => snoozeCreate)
export const useDispatchSnoozeCancel = dispatcher(({ snoozeCancel }) => snoozeCancel, row)
export const useDispatchSnoozeReschedule = dispatcher(
  ({ snoozeReschedule }) => snoozeReschedule,
  (id: string, snoozeUntil: Date | string | number) => ({ id, snoozeUntil }),
)
