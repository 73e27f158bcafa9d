import { createOwner } from '../../sample/world/owner.ts'
import type { DerivedSample } from '../../sample/world/world.ts'
import { noteMailTouches } from './touches.ts'

/** The world knows only the touches of its own threads, and not those of the mails that the areas add. */
const addMailTouches: DerivedSample = async (database, { seed = 'zenqo' }) => {
  await noteMailTouches(database, createOwner(seed))
}
export default addMailTouches
