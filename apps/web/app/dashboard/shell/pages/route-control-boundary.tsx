import { useEffect, type ReactNode } from 'react'
import { RouteNotFound, RouteRedirect } from '../../navigation/route-control.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { useViewActive } from '../../navigation/retained-views.tsx'
import { ErrorBoundary } from '../error-boundary.tsx'
import type { FallbackProps } from '../errors/app-error-fields.ts'
import { MissingRoute } from './missing-route.tsx'

/** Lets a page say that its address is another one's, or that nothing is there. Each time it is shown, it is asked again. */
export function RouteControlBoundary({ children }: { children: ReactNode }) {
  const { key, path, search } = useLocalRouter()
  const isShown = useViewActive()
  return (
    <ErrorBoundary resetKey={`${isShown} ${key} ${path}${search}`} fallback={RouteControl}>
      {children}
    </ErrorBoundary>
  )
}

function RouteControl({ error }: FallbackProps) {
  if (error instanceof RouteRedirect) return <RedirectRoute href={error.href} />
  if (error instanceof RouteNotFound) return <MissingRoute />
  throw error
}

function RedirectRoute({ href }: { href: string }) {
  const { replace } = useLocalRouter()
  useEffect(() => replace(href), [replace, href])
  return null
}
