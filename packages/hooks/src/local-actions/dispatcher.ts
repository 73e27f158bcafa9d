import type { LocalActions } from '@zenqo/local-db/outbox/local-actions.ts'
import { useCallback } from 'react'
import { type Invocable, invokeDescriptor } from './invoke-descriptor.ts'
import { useLocalActions } from './use-local-actions.ts'

type Choose<Input, Value> = (actions: LocalActions) => Invocable<Input, Value>

/**
 * Makes the hook by which screens make one change. The hook returns the same function as long as the database is
 * open. `inputOf`: the change's input from what the screen says.
 */
export const dispatcher = <Args extends unknown[], Input, Value>(
  choose: Choose<Input, Value>,
  inputOf: (...args: Args) => NoInfer<Input>,
) =>
  function useDispatch() {
    const actions = useLocalActions()
    return useCallback((...args: Args) => invokeDescriptor(actions && choose(actions), inputOf(...args)), [actions])
  }

/** For screens that have the input as it is. */
export const plainDispatcher = <Input, Value>(choose: Choose<Input, Value>) =>
  dispatcher(choose, (input: Input) => input)
