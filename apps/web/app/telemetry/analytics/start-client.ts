/*
 * Starts a PostHog client that keeps its state in memory and whose click capture can be switched
 * while it runs. The first import bundles the web-vitals code, because the config forbids loading
 * scripts from the service. Events pass through `before_send`, which has the last word on sending.
 */
import 'posthog-js/dist/web-vitals.js'
import { PostHog, type PostHogConfig } from 'posthog-js/dist/module.no-external.js'
import type { AnalyticsClient, ClientOptions } from './analytics.ts'
import { shapeBrowserEvent } from './shape-event.ts'

/**
 * Has to cover the same paths as `PUBLIC_CLICK_PATHS` in `place.ts`. `/app/?x=1` matches, while
 * `/app/settings` and `/login` do not.
 */
const PUBLIC_URL_ALLOWLIST = [/^https?:\/\/[^/?#]+\/(?:app|privacy|terms|beta)?\/?(?:[?#].*)?$/]

/**
 * Used at the start and again by `setClickCapture`, so both set the same options and turn
 * autocapture and heatmaps on or off together.
 */
const clickCapture = (isOn: boolean): Partial<PostHogConfig> => ({
  autocapture: isOn && {
    dom_event_allowlist: ['click'],
    element_allowlist: ['a', 'button'],
    url_allowlist: PUBLIC_URL_ALLOWLIST,
    capture_copied_text: false,
  },
  capture_heatmaps: isOn,
})

/** No cookie, no storage, no profile, no recording, and no code from the service. */
const browserAnalyticsConfig = (capturesClicks: boolean): Partial<PostHogConfig> => ({
  ...clickCapture(capturesClicks),
  disable_external_dependency_loading: true,
  cookieless_mode: 'always',
  persistence: 'memory',
  person_profiles: 'never',
  capture_pageview: false,
  capture_pageleave: true,
  rageclick: false,
  capture_dead_clicks: false,
  save_campaign_params: false,
  save_referrer: false,
  capture_exceptions: false,
  disable_session_recording: true,
  disable_surveys: true,
  disable_web_experiments: true,
  disable_conversations: true,
  disable_product_tours: true,
  advanced_disable_flags: true,
  advanced_disable_toolbar_metrics: true,
  capture_performance: { web_vitals: true, web_vitals_attribution: false, network_timing: false },
})

export function startClient(
  { projectKey, capturesClicks, readState }: ClientOptions,
  { host, appVersion }: { host: string; appVersion: unknown },
): AnalyticsClient {
  const client = new PostHog()
  client.init(projectKey, {
    ...browserAnalyticsConfig(capturesClicks),
    api_host: host,
    // `readState` is called for each event, so a change of route or audience after the start takes
    // effect at once.
    before_send: event => event && shapeBrowserEvent(event, { ...readState(), appVersion }),
  })
  return {
    // Stamps the event with `at`, not with the moment of this call.
    capture: (event, properties, at) => void client.capture(event, properties, { timestamp: new Date(at) }),
    setClickCapture: isOn => client.set_config(clickCapture(isOn)),
  }
}
