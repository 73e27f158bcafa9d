import { beforeEach, expect, test } from 'vitest'
import {
  closeDraftWindow,
  composeSessions,
  minimizeCompose,
  openCompose,
  resetCompose,
  restoreCompose,
  setComposeDraft,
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

test('a person gets another window while their last mail is being sent, and both come forward', () => {
  const first = openCompose({ contactId: 'p' })
  setComposePhase(first, 'holding')
  const second = openCompose({ contactId: 'p' })
  expect([openCompose({ contactId: 'p' }) === second, phases()]).toEqual([true, ['holding', 'open']])
  restoreCompose(first)
  expect(phases()).toEqual(['open', 'closing'])
})

test('a deleted draft ends its window, unless that is sending it', () => {
  const id = openCompose({ initial: { draftId: 'd' } })
  minimizeCompose(id)
  closeDraftWindow('d')
  expect(phases()).toEqual(['closing'])
  setComposePhase(id, 'holding')
  closeDraftWindow('d')
  expect(phases()).toEqual(['holding'])
})

test('a draft comes forward where it was begun, whatever opens it', () => {
  const id = openCompose()
  setComposeDraft(id, 'd')
  minimizeCompose(id)
  expect([openCompose({ key: 'from-drafts', initial: { draftId: 'd' } }), phases()]).toEqual([id, ['open']])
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
