/*
 * Yields the owner's card and then the table of usernames in use, where one row points to that
 * card.
 */
import { publicCardHandles, publicCards } from '@zenqo/local-db/schema/tables/accounts/public-cards.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

/** An unpublished card. Its username was generated, so the first change has no cooldown. */
export default defineSample(function* ({ seed, owner, now }) {
  const cardId = createRandom(`${seed} card`).uuid()
  // A username has no dashes, so 'ana-lima' becomes 'ana.lima'.
  const handle = owner.handle.replaceAll('-', '.')
  const createdAt = asText(now - 200 * DAY_MS)
  yield rowsOf(publicCards, [
    {
      public_id: cardId,
      user_id: owner.userId,
      handle,
      handle_generated: true,
      handle_changed_at: createdAt,
      email: owner.work.email,
      phone: owner.phone.replaceAll(' ', ''),
      created_at: createdAt,
      updated_at: createdAt,
    },
  ])
  // Both tables must carry the same handle for the card. The row without a card keeps 'robin'
  // taken for the owner, since checkHandle counts a null card_id as another holder.
  yield rowsOf(publicCardHandles, [
    { handle, card_id: cardId, created_at: createdAt },
    { handle: 'robin', card_id: null, created_at: createdAt },
  ])
})
