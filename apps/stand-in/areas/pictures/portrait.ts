import { drawPortrait } from '../../sample/world/pictures.ts'

export const svgResponse = (picture: string) =>
  new Response(picture, { headers: { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=86400' } })

export const portraitOf = (name: string) => svgResponse(drawPortrait(name.startsWith('man-') ? 'man' : 'woman', name))
