import { useEffect, useLayoutEffect } from 'react'
import { startAppSession } from '../../../telemetry/app-session.ts'
import { analytics, monitoring, setRouterPath } from '../../../telemetry/page-telemetry.ts'
import { screenOfPath } from '../../../telemetry/screen-of-path.ts'
import { useLocalRouter } from '../../navigation/router.ts'

const { initAnalytics, followRouteCapture, track } = analytics

/** Counts page views and app sessions. The order of its effects matters: events before the start are dropped. */
export function DesktopAnalytics() {
  const { path } = useLocalRouter()
  useLayoutEffect(() => {
    setRouterPath(path)
    return () => setRouterPath(null)
  }, [path])
  useEffect(initAnalytics, [])
  useEffect(() => {
    followRouteCapture()
    monitoring.followMonitoringRoute()
    track('$pageview', { $current_url: location.origin + path, $pathname: path })
    const screen = screenOfPath(path)
    if (screen) track('app:screen_view', { screen })
  }, [path])
  useEffect(() => startAppSession(() => track('app:session_start')), [])
  return null
}
