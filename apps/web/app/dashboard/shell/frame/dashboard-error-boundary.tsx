import type { ReactNode } from 'react'
import { useLocalRouter } from '../../navigation/router.ts'
import { ErrorBoundary } from '../error-boundary.tsx'
import { reportDatabaseError } from '../../../telemetry/monitoring.ts'

/** Keeps a page's failure to that page: with another address, the page there renders. */
export function DashboardErrorBoundary({ children }: { children: ReactNode }) {
  const { path, search } = useLocalRouter()
  return (
    <ErrorBoundary resetKey={path + search} onError={reportDatabaseError}>
      {children}
    </ErrorBoundary>
  )
}
