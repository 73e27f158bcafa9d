import { readFile } from 'node:fs/promises'
import { cardFactsSchema } from '@zenqo/contracts/card-facts.ts'
import { defineArea } from '../area.ts'
import { portraitOf } from '../pictures/portrait.ts'
import { cardRoutes } from './card.ts'
import { describeOwner, detailsRoutes, portraitPathOf } from './details.ts'

/** It stands for every size: the application takes a portrait as WebP alone, which nothing here can draw. */
const OWNER_PORTRAIT = new URL('../../sample/world/owner-portrait.webp', import.meta.url)

/** The owner's card, and the pictures that only a signed-in user may see. */
export default defineArea(context => {
  const { owner, signedIn } = context
  const portraitPath = portraitPathOf(owner.userId)
  const personPhoto = signedIn(({ parameters }) => portraitOf(parameters['name'] ?? ''))
  return {
    ...detailsRoutes(context),
    ...cardRoutes(context),
    'GET /api/identity/profile': signedIn(() => Response.json(cardFactsSchema.parse(describeOwner(context)))),
    [`GET ${portraitPath}`]: signedIn(
      async () => new Response(await readFile(OWNER_PORTRAIT), { headers: { 'content-type': 'image/webp' } }),
    ),
    'GET /api/avatar/:name': personPhoto,
    'GET /api/avatar/profile/:name': personPhoto,
  }
})
