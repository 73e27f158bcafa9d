import type { Run } from './run.ts'

/** The running turns by their ids. Other areas reach them with `context.shared(runningTurns)`. */
export const runningTurns = () => new Map<string, Run>()
