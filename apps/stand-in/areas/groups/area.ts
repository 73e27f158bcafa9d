import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'

export default defineArea(({ signedIn }) => ({
  /** The sample has no groups that the assistant left half made. */
  'POST /api/groups/drafts': signedIn(noContent),
}))
