import { defineArea } from '../area.ts'
import { shapeRoutes } from './shapes.ts'
import { syncRoutes } from './sync.ts'

export default defineArea(context => ({ ...shapeRoutes(context), ...syncRoutes(context) }))
