import { defineArea } from '../area.ts'
import { sceneJobs } from './agent/scenes/job.ts'
import { conversationRoutes } from './conversation-routes.ts'
import { turnRoutes } from './turns/routes.ts'

/** Conversations with the assistant, whom a script plays: see `agent/agent.ts`. */
export default defineArea(server => {
  server.shared(sceneJobs)
  return { ...turnRoutes(server), ...conversationRoutes(server) }
})
