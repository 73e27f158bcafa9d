import { createRouter } from './http/routes.ts'
import { serve } from './http/serve.ts'
import { accountRoutes } from './routes/account.ts'
import { pictureRoutes } from './routes/pictures.ts'

/** The product server as far as the application needs one, for trying it and for tests. */
export function startProductServer({ port = 0 }: { port?: number } = {}) {
  return serve(port, createRouter({ ...pictureRoutes, ...accountRoutes() }))
}
