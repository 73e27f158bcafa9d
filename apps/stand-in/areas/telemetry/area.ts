/*
 * Takes in telemetry posts on the intake hosts, unpacks them and keeps their text for a control
 * route to return. The list belongs to the area and starts empty with it.
 */
import { gunzipSync } from 'node:zlib'
import { OUTSIDE_HOSTS } from '@zenqo/contracts/deployment.ts'
import { TELEMETRY_AUDIENCE_PATH, type TelemetryAudience } from '@zenqo/contracts/telemetry-audience.ts'
import { onHosts, type Routes } from '../../http/routes.ts'
import { defineArea } from '../area.ts'

const MAX_POSTS = 1000
/**
 * The wildcard in the monitoring host is replaced by a fixed label, which makes it one concrete
 * host.
 */
const INTAKE_HOSTS = [OUTSIDE_HOSTS.analytics, OUTSIDE_HOSTS.monitoring.replace('*', 'intake')]
/**
 * The two bytes that every gzip stream starts with. An empty body has neither and is kept as empty
 * text.
 */
const isGzip = (bytes: Buffer) => bytes[0] === 0x1f && bytes[1] === 0x8b

/** The audience, and an intake for a build with analytics or monitoring keys. It keeps their latest posts in memory. */
export default defineArea(({ signedIn }) => {
  let posts: { url: string; body: string }[] = []
  const receive: Routes[string] = async ({ request, url }) => {
    const bytes = Buffer.from(await request.arrayBuffer())
    // The newest post goes last, and the 1001st pushes out the oldest.
    posts = [...posts, { url: url.href, body: String(isGzip(bytes) ? gunzipSync(bytes) : bytes) }].slice(-MAX_POSTS)
    return Response.json({}, { headers: { 'access-control-allow-origin': '*' } })
  }
  return {
    [`GET ${TELEMETRY_AUDIENCE_PATH}`]: signedIn(() =>
      Response.json({ member_kind: 'member', device_events: true } satisfies TelemetryAudience),
    ),
    ...onHosts(INTAKE_HOSTS, { 'POST /': receive, 'POST /e/': receive }),
    'GET /stand-in/telemetry': () => Response.json(posts),
  }
})
