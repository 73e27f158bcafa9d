import { drawLogo } from '../../sample/world/pictures.ts'
import { defineArea } from '../area.ts'
import { portraitOf, svgResponse } from './portrait.ts'

/** The portraits and logos that the sample data points to. */
export default defineArea(() => ({
  'GET /sample/portraits/:name.svg': ({ parameters: { name = '' } }) => portraitOf(name),
  'GET /sample/logos/:name.svg': ({ parameters: { name = '' } }) => svgResponse(drawLogo(name)),
}))
