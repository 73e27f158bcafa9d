import { readFile } from 'node:fs/promises'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { defineArea } from '../area.ts'
import { portraitOf } from '../pictures/portrait.ts'

/** It stands for every size: the application takes a portrait as WebP alone, which nothing here can draw. */
const OWNER_PORTRAIT = new URL('../../sample/world/owner-portrait.webp', import.meta.url)

/** The owner's card, and the pictures that only a signed-in user may see. */
export default defineArea(({ owner: { userId, workspaceId, name, title, place }, signedIn }) => {
  const portraitPath = `/api/identity/portraits/${userId}/portrait`
  const personPhoto = signedIn(({ parameters }) => portraitOf(parameters['name'] ?? ''))
  return {
    'GET /api/identity/profile': signedIn(() =>
      Response.json({
        name,
        headline: title,
        city: place.city,
        linkedinUrl: null,
        portraitUrl: `${API_ORIGIN}${portraitPath}?workspace=${workspaceId}`,
      }),
    ),
    [`GET ${portraitPath}`]: signedIn(
      async () => new Response(await readFile(OWNER_PORTRAIT), { headers: { 'content-type': 'image/webp' } }),
    ),
    'GET /api/avatar/:name': personPhoto,
    'GET /api/avatar/profile/:name': personPhoto,
  }
})
