import type { Routes } from '../http/routes.ts'
import { drawLogo, drawPortrait } from '../sample/world/pictures.ts'

const svg = (picture: string) =>
  new Response(picture, { headers: { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=86400' } })

export const portraitOf = (name: string): Response => svg(drawPortrait(name.startsWith('man-') ? 'man' : 'woman', name))

/** The portraits and logos that the sample data points to. */
export const pictureRoutes: Routes = {
  'GET /sample/portraits/:name.svg': ({ parameters: { name = '' } }) => portraitOf(name),
  'GET /sample/logos/:name.svg': ({ parameters: { name = '' } }) => svg(drawLogo(name)),
}
