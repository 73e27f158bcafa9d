/** Ends the rendering of a page that has another address now. */
export class RouteRedirect extends Error {
  override name = 'RouteRedirect'
  readonly href: string

  constructor(href: string) {
    super('Local route redirect')
    this.href = href
  }
}

/** Ends the rendering of a page: there is none for its address. */
export class RouteNotFound extends Error {
  override name = 'RouteNotFound'
}

/** For a page to call while it renders. The page at `href` is shown instead. */
export function redirect(href: string): never {
  throw new RouteRedirect(href)
}

/** For a page to call while it renders, when nothing is there. */
export function notFound(): never {
  throw new RouteNotFound('There is no such page')
}

/** For what a boundary has caught. A page that leads elsewhere, or isn't there, has not failed. */
export function logUnlessRouteControl(error: unknown): void {
  if (!(error instanceof RouteRedirect || error instanceof RouteNotFound)) console.error(error)
}
