/*
 * Binds each operation of the catalogue to one set of dependencies and hands the results to
 * screens under the catalogue's own keys.
 */
import { createLocalMutationFactory, type LocalMutationDeps, type LocalMutationDescriptor } from './local-mutation.ts'
import { operations } from './operations/catalogue.ts'
import type { Operation } from './operations/operation.ts'

/** Everything that screens can change. */
export type LocalActions = {
  [Name in keyof typeof operations]: (typeof operations)[Name] extends Operation<infer Input, infer _, infer Value>
    ? LocalMutationDescriptor<Input, Value>
    : never
}

export function createLocalActions(deps: LocalMutationDeps): LocalActions {
  const factory = createLocalMutationFactory(deps)
  const actions = Object.entries(operations).map(([name, operation]) => [
    name,
    factory<unknown, unknown, unknown>(operation),
  ])
  // The entries have lost their types by now; only the declared return type ties a key to its
  // input.
  return Object.fromEntries(actions)
}
