import { defineSample } from '../../sample/world/world.ts'
import { mailRows } from './mail-rows.ts'
import { openLoopRows } from './open-loops.ts'

export default defineSample(function* ({ owner, threads }) {
  yield* mailRows(owner, threads)
  yield* openLoopRows(owner, threads)
})
