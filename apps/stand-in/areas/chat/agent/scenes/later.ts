/*
 * Plays turns that begin or end in unusual ways: left open before they complete or fail, not ready
 * when first posted, or closing with a question.
 */
import { type Scene, scene } from './scene.ts'

const OPEN_WORK_MS = 8000
const NOT_READY_POSTS = 2

/** How often each turn has been posted while it wasn't ready. */
const postCounts = () => new Map<string, number>()

export const laterScenes: Scene[] = [
  scene('later', async turn => turn.leaveOpen('completed', OPEN_WORK_MS)),
  scene('later failed', async turn => turn.leaveOpen('failed', OPEN_WORK_MS)),
  {
    ...scene('not ready', turn => turn.say('The server answered this turn with 202 twice before it began.')),
    isReady({ server, request: { turnId } }) {
      const counts = server.shared(postCounts)
      // Posts 1 and 2 return false. The third passes the limit, and delete both clears the count
      // and returns true.
      const count = (counts.get(turnId) ?? 0) + 1
      counts.set(turnId, count)
      return count > NOT_READY_POSTS && counts.delete(turnId)
    },
  },
  scene('question', turn =>
    turn.say('This answer ends with a question, so the composer takes the focus. Shall we go on?'),
  ),
]
