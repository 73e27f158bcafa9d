/*
 * Serves the signed-in owner's card: reading it, checking a username for it and saving it. All
 * three routes start from readCard, which joins the stored row with the owner's profile facts and
 * works out when the username may change again. The check and the save both go through
 * checkHandle, so they apply the same rules. A save compares the revision, checks the username,
 * claims it if it is new, updates the other fields and answers with the card read afresh.
 */
import { CARD_HANDLE_COPY, validateCardHandle } from '@zenqo/contracts/card-handle.ts'
import { cardFactsSchema } from '@zenqo/contracts/card-facts.ts'
import { cardSaveSchema, type CardAvailability, type OwnerCard } from '@zenqo/contracts/owner-card.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { queryRows, type Queryable } from '../../database/query.ts'
import { readBody } from '../../http/read-body.ts'
import type { Routes } from '../../http/routes.ts'
import { DAY_MS } from '../../sample/world/moments.ts'
import type { AreaContext } from '../area.ts'
import { describeOwner } from './details.ts'
import { problem } from './problem.ts'

const HANDLE_COOLDOWN_MS = 30 * DAY_MS

/**
 * A status with no entry, such as unchanged, lets a save go on. The status also ends the error
 * code, as in handle_taken.
 */
const HANDLE_REFUSALS: Partial<Record<CardAvailability['status'], string>> = {
  length: 'A username has 3 to 30 characters.',
  characters: 'A username has only letters, numbers, dots and underscores.',
  reserved: 'This username is already taken.',
  taken: 'This username is already taken.',
  cooldown: CARD_HANDLE_COPY,
}

type StoredCard = Omit<OwnerCard, keyof typeof cardFactsSchema.shape | 'defaultTitle' | 'handleChangeAvailableAt'>

export async function readCard(on: Queryable, context: AreaContext): Promise<OwnerCard> {
  // chosenAt stays null while the username is a generated one, so handle_changed_at can't hold
  // back the first change.
  const [row] = await queryRows(
    on,
    sql<StoredCard & { chosenAt: Date | null }>`
      SELECT public_id AS id, revision AS "expectedRevision", handle, title, published, email, phone,
        disclose_email AS "discloseEmail", disclose_phone AS "disclosePhone", phone_channels AS "phoneChannels",
        CASE WHEN NOT handle_generated THEN handle_changed_at END AS "chosenAt"
      FROM public_cards WHERE user_id = ${context.owner.userId}`,
  )
  if (!row) throw problem(404, 'not_found', 'You have no card yet.')
  const { chosenAt, ...card } = row
  const facts = cardFactsSchema.parse(describeOwner(context))
  // A username chosen 10 days ago can change in 20 days; one chosen 30 or more days ago gives null
  // below, as does the 0 for no choice yet.
  const cooldownEnd = chosenAt ? new Date(chosenAt).getTime() + HANDLE_COOLDOWN_MS : 0
  const handleChangeAvailableAt = cooldownEnd > context.time.now() ? new Date(cooldownEnd).toISOString() : null
  return { ...facts, ...card, defaultTitle: facts.headline, handleChangeAvailableAt }
}

/**
 * The order decides the status: the card's own username is unchanged even during a cooldown, and a
 * name held by another is taken rather than cooldown.
 */
async function checkHandle(on: Queryable, card: OwnerCard, input: string): Promise<CardAvailability> {
  const { handle, status } = validateCardHandle(input)
  const availableAt = card.handleChangeAvailableAt
  if (status !== 'available') return { handle, status, availableAt }
  if (handle === card.handle) return { handle, status: 'unchanged', availableAt }
  // IS DISTINCT FROM also matches a null card_id, which <> would not, so a name reserved without a
  // card counts as held. Names that this card had before don't.
  const holders = await queryRows(
    on,
    sql`SELECT 1 FROM public_card_handles WHERE handle = ${handle} AND card_id IS DISTINCT FROM ${card.id}`,
  )
  if (holders.length > 0) return { handle, status: 'taken', availableAt }
  return { handle, status: availableAt ? 'cooldown' : 'available', availableAt }
}

export function cardRoutes(context: AreaContext): Routes {
  const { signedIn, database, time } = context
  return {
    'GET /api/identity/card': signedIn(async () => Response.json(await database.read(on => readCard(on, context)))),
    'GET /api/identity/card/handle': signedIn(async ({ url }) => {
      const handle = url.searchParams.get('handle') ?? ''
      return Response.json(await database.read(async on => checkHandle(on, await readCard(on, context), handle)))
    }),
    'PUT /api/identity/card': signedIn(async ({ request }) => {
      const next = await readBody(request, cardSaveSchema)
      return database.write(async on => {
        const card = await readCard(on, context)
        if (next.expectedRevision !== card.expectedRevision) {
          throw problem(409, 'stale_revision', 'Your card changed elsewhere. Load the latest card before saving.')
        }
        const { handle, status } = await checkHandle(on, card, next.handle)
        const refusal = HANDLE_REFUSALS[status]
        if (refusal) throw problem(422, `handle_${status}`, refusal)
        // An unchanged username skips the claim, so saving other fields doesn't restart the
        // cooldown.
        if (status === 'available') await claimHandle(on, card, handle, new Date(time.now()))
        // An omitted title keeps the stored one, and an empty one becomes null.
        await queryRows(
          on,
          sql`UPDATE public_cards SET revision = revision + 1, updated_at = now(), published = ${next.published},
            title = ${next.title === undefined ? card.title : next.title || null}, email = ${next.email},
            phone = ${next.phone}, disclose_email = ${next.discloseEmail}, disclose_phone = ${next.disclosePhone},
            phone_channels = ${next.phoneChannels} WHERE public_id = ${card.id}`,
        )
        return Response.json(await readCard(on, context))
      })
    }),
  }
}

/**
 * The conflict clause lets a card go back to a name whose row it still has. Clearing
 * handle_generated makes readCard count the cooldown from this moment.
 */
async function claimHandle(on: Queryable, { id }: OwnerCard, handle: string, now: Date) {
  await queryRows(
    on,
    sql`INSERT INTO public_card_handles (handle, card_id) VALUES (${handle}, ${id}) ON CONFLICT DO NOTHING`,
  )
  await queryRows(
    on,
    sql`UPDATE public_cards SET handle = ${handle}, handle_generated = false, handle_changed_at = ${now.toISOString()}
      WHERE public_id = ${id}`,
  )
}
