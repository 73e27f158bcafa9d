import { expect, test } from 'vitest'
import { keptRouteHref } from './kept-route.ts'

test.each([
  ['/dashboard/home?conversationId=c1', '/dashboard/home?view=conversation&conversationId=c1'],
  ['/dashboard/home?conversationId=c1&map=1', '/dashboard/home?conversationId=c1&map=1'],
  ['/dashboard/settings?conversationId=c1#top', '/dashboard/settings?conversationId=c1#top'],
])('after a restart, %s is opened as %s', (route, href) => expect(keptRouteHref(route)).toBe(href))
