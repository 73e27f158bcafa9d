import { telemetryAudienceResponse } from '@zenqo/contracts/telemetry-audience.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { admitEvent, isAdmitted, type Properties } from '../events/admit-event.ts'
import {
  browserSurface,
  clicksAllowedHere,
  currentRoute,
  isClickPage,
  type Place,
  productionBrowserTelemetry,
} from '../place.ts'
import type { RequestAudience } from '../request-audience.ts'
import { type Audience, verdictOf } from './audience.ts'
import { clearOldAnalyticsStorage } from './old-storage.ts'

const QUEUE_LIMIT = 20

export interface AnalyticsClient {
  capture(event: string, properties: Properties, at: number): void
  setClickCapture(isOn: boolean): void
}

export interface ClientOptions {
  projectKey: string
  capturesClicks: boolean
  /** What the before-send hook decides by. */
  readState(): { place: Place; audience: Audience }
}

export interface AnalyticsOptions {
  /** Without it analytics never start. */
  projectKey: string | undefined
  readPlace(): Place
  startClient(options: ClientOptions): Promise<AnalyticsClient>
  requestAudience: RequestAudience
  time: Pick<Time, 'now'>
}

/** Sends the listed product events, once the server has said that it counts this user. */
export function createAnalytics({ projectKey, readPlace, startClient, requestAudience, time }: AnalyticsOptions) {
  let client: Promise<AnalyticsClient> | null = null
  let audience: Audience = { isBlocked: false, allowsVisitor: false, member: 'pending' }
  let queue: { event: string; props: Properties; at: number; isSignedIn: boolean }[] = []
  let startedOnClickPage = false
  let capturesClicks = false

  // A client that failed to load costs its events, and nothing else.
  const withClient = (use: (client: AnalyticsClient) => void) => void client?.then(use, () => {})

  function setAudience(changes: Partial<Audience>) {
    audience = { ...audience, ...changes }
    const held = queue
    queue = []
    held.forEach(dispatch)
  }

  function dispatch(item: (typeof queue)[number]) {
    const verdict = verdictOf(audience, item.isSignedIn)
    if (verdict === 'send') withClient(({ capture }) => capture(item.event, item.props, item.at))
    if (verdict === 'hold' && queue.length < QUEUE_LIMIT) queue.push(item)
  }

  async function loadVisitorAudience() {
    const allowsVisitor = await requestAudience('web').then(
      body => telemetryAudienceResponse.safeParse(body).data?.member_kind === 'member',
      error => errorStatus(error) === 401,
    )
    setAudience(allowsVisitor ? { allowsVisitor } : { isBlocked: true })
  }

  function followRouteCapture() {
    const clicks = startedOnClickPage && clicksAllowedHere(readPlace())
    if (clicks === capturesClicks) return
    capturesClicks = clicks
    withClient(({ setClickCapture }) => setClickCapture(clicks))
  }

  return {
    followRouteCapture,

    initAnalytics() {
      if (client || !projectKey) return
      clearOldAnalyticsStorage(projectKey)
      const place = readPlace()
      if (!productionBrowserTelemetry(place.href)) return
      startedOnClickPage = isClickPage(place)
      capturesClicks = clicksAllowedHere(place)
      client = startClient({ projectKey, capturesClicks, readState: () => ({ place: readPlace(), audience }) })
      client.catch(error => console.warn('[analytics] the client did not load', error))
      if (startedOnClickPage) {
        const attributeFilter = ['aria-hidden', 'aria-modal', 'role']
        new MutationObserver(followRouteCapture).observe(document, { subtree: true, childList: true, attributeFilter })
      }
      if (currentRoute(place) !== 'signed_in') void loadVisitorAudience()
    },

    track(event: string, props: Properties = {}) {
      if (!client || audience.isBlocked) return
      const place = readPlace()
      const route = currentRoute(place)
      if (route === 'none') return
      const isSignedIn = route === 'signed_in'
      const envelope = { surface: browserSurface(place.href), ...(isSignedIn && { member_kind: 'member' }) }
      if (isAdmitted(admitEvent('browser', event, { ...props, ...envelope })))
        dispatch({ event, props, at: time.now(), isSignedIn })
    },

    /** Any failure blocks analytics for the page's life. */
    async loadTelemetryAudience(signal: AbortSignal) {
      const { href } = readPlace()
      if (!productionBrowserTelemetry(href)) return
      const body = await requestAudience(browserSurface(href), { signal }).catch(() => null)
      if (signal.aborted) return
      const answer = telemetryAudienceResponse.safeParse(body).data
      if (answer?.member_kind !== 'member') return setAudience({ isBlocked: true })
      setAudience({ allowsVisitor: true, member: answer.device_events ? 'sending' : 'silent' })
    },

    /** The former user's events must not go out under the next one's audience. */
    resetTelemetryAudience() {
      queue = queue.filter(({ isSignedIn }) => !isSignedIn)
      setAudience({ member: 'pending' })
    },
  }
}
