/*
 * Adds two sessions besides the user's own: one last active exactly 24 hours before `now`, and one
 * with neither place nor time, which covers the empty values in the list.
 */
import { DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'
import { knownSessions } from './sign-ins.ts'

export default defineSample(function* ({ seed, owner, now }) {
  const random = createRandom(`${seed} sessions`)
  const lastActiveAt = new Date(now - DAY_MS).toISOString()
  yield knownSessions.rows([
    [random.uuid(), { label: 'Zenqo on iPhone', location: owner.place.city, lastActiveAt }],
    [random.uuid(), { label: 'Web browser', location: null, lastActiveAt: null }],
  ])
})
