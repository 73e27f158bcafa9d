import { importFromAreas } from '../areas/find-areas.ts'
import type { TableRows } from './table-rows.ts'
import { accountRows, companyRows, peopleRows } from './world/network-rows.ts'
import { touchRows } from './world/touches.ts'
import { type AreaSample, createWorld, type SampleOptions, type World } from './world/world.ts'

export type { SampleOptions }

/** One workspace: the network, then the rows of every area. The same options give the same rows. */
export async function createSampleData(options: SampleOptions): Promise<Iterable<TableRows>> {
  return generateRows(createWorld(options), await importFromAreas<AreaSample>('sample.ts'))
}

function* generateRows(world: World, samples: readonly AreaSample[]) {
  const { owner, now, origin, companies, people, touches } = world
  yield* accountRows(owner, now)
  yield* companyRows(owner, now, origin, companies, people)
  yield* peopleRows(owner, now, origin, companies, people, touches)
  yield touchRows(owner, touches)
  for (const sample of samples) yield* sample(world)
}
