import {
  LocalRouteContext,
  type LocalRouter,
  MatchedParamsContext,
  type MatchedParams,
} from '../../navigation/router.ts'
import { SETTINGS_HREF } from '../../navigation/addresses.ts'
import { RetainedViews } from '../../navigation/retained-views.tsx'
import { resolveSettingsPath, settingsSlug } from '../../settings/settings-paths.ts'
import { matchPath } from './match-path.ts'
import { MissingRoute } from './missing-route.tsx'
import { RouteControlBoundary } from './route-control-boundary.tsx'

/** Pages of single people, companies, groups and files: each holds much. */
const DYNAMIC_LIMIT = 2

/** The pages of one section. Those that were shown last are kept as they were left. */
export function SectionRoute({ router, securityKey }: { router: LocalRouter; securityKey: unknown }) {
  const { path } = router
  const match = matchPath(path)
  const isDynamic = match !== null && hasParameter(match.params)
  const pageKey = match && isSettingsScreen(path, match.params) ? SETTINGS_HREF : path
  const page = match ? (
    <LocalRouteContext value={router}>
      <RouteControlBoundary>
        <MatchedParamsContext value={match.params}>
          <match.Component />
        </MatchedParamsContext>
      </RouteControlBoundary>
    </LocalRouteContext>
  ) : (
    <MissingRoute />
  )
  return (
    <>
      <RetainedViews activeKey={isDynamic ? null : pageKey} securityKey={securityKey}>
        {page}
      </RetainedViews>
      <RetainedViews activeKey={isDynamic ? pageKey : null} securityKey={securityKey} limit={DYNAMIC_LIMIT}>
        {page}
      </RetainedViews>
    </>
  )
}

/** All settings share one page. A redirect or an unknown path gets its own, or it would destroy unsaved edits. */
const isSettingsScreen = (path: string, params: MatchedParams) =>
  path.startsWith(`${SETTINGS_HREF}/`) && resolveSettingsPath(settingsSlug(params['slug']), true)?.redirect === null

const hasParameter = (params: MatchedParams) => Object.values(params).some(value => typeof value === 'string')
