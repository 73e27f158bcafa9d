import { beforeEach, expect, test } from 'vitest'
import {
  composeSessions,
  minimizeCompose,
  openCompose,
  resetCompose,
  restoreCompose,
  setComposePhase,
} from './compose-sessions.ts'

const phases = () => composeSessions().map(({ phase }) => phase)
beforeEach(resetCompose)

test('a draft has one session, which is not reopened while its send is held', () => {
  const request = { initial: { draftId: 'd' } }
  const id = openCompose(request)
  minimizeCompose(id)
  openCompose()
  expect([openCompose(request), phases()]).toEqual([id, ['open', 'closing']])
  setComposePhase(id, 'holding')
  expect([openCompose(request), phases()]).toEqual([id, ['holding', 'closing']])
})

test('a fourth pill closes the draft that was opened first, even if it was used since', () => {
  const ids = [1, 2, 3].map(() => {
    const id = openCompose()
    minimizeCompose(id)
    return id
  })
  restoreCompose(ids[0]!)
  minimizeCompose(ids[0]!)
  minimizeCompose(openCompose())
  expect(phases()).toEqual(['closing', 'minimized', 'minimized', 'minimized'])
})
