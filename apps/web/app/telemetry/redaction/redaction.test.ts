import { expect, test } from 'vitest'
import { monitoringEventPaths, redactBeforeSend } from './monitoring-events.ts'
import { scrubAnalyticsProperties } from './properties.ts'
import { redactTelemetryUrl } from './urls.ts'

const ID = '7d1f0d6e-0000-4000-8000-000000000001'

test.each([
  ['/dashboard/profile/ann-lee?note=1#x', '/dashboard/profile/:id'],
  ['/dashboard/settings/vault', '/dashboard/settings/vault'],
  ['/dashboard/settings/integrations', '/dashboard/settings/:id'],
  ['/dashboard/inboxes', '/'],
  ['app://zenqo/dashboard/inbox', 'app://zenqo/dashboard/inbox'],
  ['app://zenqo/assets/main-1a.js:3:4', 'app://zenqo/assets/main-1a.js:3:4'],
  ['https://ann:secret@news.example/dashboard/inbox?q=ann', 'https://news.example/'],
  ['mailto:ann@example.com', '<redacted>'],
  ['app://other/dashboard/inbox', '<redacted>'],
])('%s leaves as %s', (url, shape) => expect(redactTelemetryUrl(url)).toBe(shape))

const link = { tag_name: 'a', $el_text: 'Get  it', attr__href: '/app?ref=ann', attr__title: 'Ann' }
const point = { x: 1.4, y: 2, target_fixed: false, type: 'click' }

test.each<[string, unknown, unknown]>([
  ['name', 'LCP', 'LCP'],
  ['name', 'Ann', '<redacted>'],
  ['$prev_pageview_max_content', 5, '<redacted>'],
  ['$prev_pageview_duration', 5, 5],
  ['contact_id', ID, ID],
  ['contact_id', 'Ann Lee', '<redacted>'],
  ['anything', { nested: 'Ann' }, '<redacted>'],
  ['$os', 'AnnOS', 'Other'],
  ['$browser_version', '17.4.1', '17'],
  ['$referrer', 'https://News.example:8080/ann', 'https://news.example'],
  ['$referrer', 'http://10.0.0.1/', '<redacted>'],
  ['$initial_utm_source', 'ann', undefined],
  ['$msclkid', 'ann', undefined],
  ['$viewport_width', 800, undefined],
  ['$el_text', 'Call 0 1 2', undefined],
  ['$set', { email: 'ann@example.com' }, { email: '<redacted>' }],
  [
    '$elements',
    [link, link],
    [
      { tag_name: 'a', attr__href: '/app', $el_text: 'Get it' },
      { tag_name: 'a', attr__href: '/app' },
    ],
  ],
  ['$elements', [link, { tag_name: 'input' }], undefined],
  ['$heatmap_data', { 'https://zenqo.example/login': [point] }, undefined],
  [
    '$heatmap_data',
    { 'https://zenqo.example/?a': Array.from({ length: 501 }, () => point) },
    { 'https://zenqo.example/': Array.from({ length: 500 }, () => ({ ...point, x: 1 })) },
  ],
])('the property %s (case %#) is reduced to its known shape', (key, value, expected) => {
  expect(scrubAnalyticsProperties({ [key]: value })[key]).toEqual(expected)
})

test("a monitoring event keeps its frames and none of the user's text; one with causes is not sent", () => {
  const send = redactBeforeSend(monitoringEventPaths)
  const stack = 'Error: no Ann\n  at load (app://zenqo/assets/a.js:1:2)\n  at native\n  at https://x.example/Ann.js:1:1'
  const event = {
    view: { url: `app://zenqo/dashboard/profile/${ID}` },
    error: { message: 'no Ann', stack, causes: [] },
    long_task: { scripts: [{ source_url: 'https://x.example/Ann', invoker: 'Ann' }] },
    context: { event: 'outbox.rejected', detail: 'Ann' },
  }
  expect(send(event)).toBe(true)
  expect(JSON.stringify(event)).not.toMatch(/Ann|7d1f/)
  expect(event.error.stack).toBe('  at load (app://zenqo/assets/a.js:1:2)\n  at https://x.example/')
  expect(event.context.event).toBe('outbox.rejected')
  expect(send({ error: { causes: [{ message: 'Ann' }] } })).toBe(false)
})
