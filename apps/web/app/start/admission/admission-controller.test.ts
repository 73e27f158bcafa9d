import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import type { ShellContext } from '@zenqo/contracts/session/shell-context.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { expect, test } from 'vitest'
import type { SavedAdmission } from '../../session/saved-admission.ts'
import { createAdmissionController } from './admission-controller.ts'
import type { Resolution, ShellAdmissionState } from '../../session/admission-state.ts'

const idOf = (name: string) => `00000000-0000-4000-8000-${name.padEnd(12, '0')}`
const contextOf = (user: string, session: string): ShellContext => ({
  version: 1,
  userId: idOf(user),
  sessionId: idOf(session),
  workspaceId: idOf('c'),
  email: null,
  timezone: null,
  status: 'active',
  verifiedAt: 1,
})
const mara = contextOf('a', '1')
const jon = contextOf('b', '2')
const savedOf = (context: ShellContext): SavedAdmission => ({
  context,
  databaseName: localDbName(context.userId),
  schemaVersion: 1,
})

function open({
  identity = mara,
  saved = null,
  rejected = null,
  hasDatabase = true,
}: {
  identity?: SessionIdentity | null
  saved?: SavedAdmission | null
  rejected?: string | null
  hasDatabase?: boolean
} = {}) {
  const page = { identity, rejected }
  const published: ShellAdmissionState[] = []
  const rejections: unknown[][] = []
  const answers: ((resolution: Resolution) => void)[] = []
  const controller = createAdmissionController({
    readIdentity: () => page.identity,
    readSaved: () => saved,
    rejectedSession: () => page.rejected,
    hasDatabase: async () => hasDatabase,
    resolve: () => new Promise(resolve => answers.push(resolve)),
    publish: state => published.push(state),
    reject: (...rejection) => rejections.push(rejection),
  })
  const check = async (resolution: Resolution) => {
    const checking = controller.refresh()
    await expect.poll(() => answers.length).toBe(1)
    answers.shift()!(resolution)
    await checking
  }
  return { page, published, rejections, answers, controller, check, kinds: () => published.map(({ kind }) => kind) }
}

test('a saved admission opens the dashboard at once, and the server confirms it', async () => {
  const saved = savedOf(mara)
  const { published, check } = open({ saved })
  await check({ kind: 'active', context: { ...mara, verifiedAt: 2 } })
  expect(published).toMatchObject([
    { kind: 'admitted', saved, verified: false },
    { kind: 'admitted', context: { verifiedAt: 2 }, saved, verified: true },
  ])
})

test.each([
  ['of another session', { saved: savedOf(contextOf('a', '3')) }],
  ['with another database', { saved: { ...savedOf(mara), databaseName: 'old' } }],
  ['whose database is gone', { saved: savedOf(mara), hasDatabase: false }],
])('a saved admission %s waits for the server', async (_what, options) => {
  const { check, kinds } = open(options)
  await check({ kind: 'unavailable' })
  expect(kinds()).toEqual(['unavailable'])
})

test('an open dashboard stays while the server cannot be reached, or names another user', async () => {
  const { check, kinds } = open()
  await check({ kind: 'active', context: mara })
  await check({ kind: 'unavailable' })
  await check({ kind: 'active', context: jon })
  await check({ kind: 'onboarding', context: jon })
  expect(kinds()).toEqual(['admitted'])
})

test('a rejected session is over, also without asking', async () => {
  const { page, check, kinds, rejections, controller } = open()
  await check({ kind: 'rejected' })
  expect(rejections).toEqual([[mara, 'rejected']])
  page.rejected = mara.sessionId
  await controller.refresh()
  expect(kinds()).toEqual(['rejected', 'rejected'])
})

test('another account in the same window drops the dashboard before the server answers', async () => {
  const { page, check, kinds } = open()
  await check({ kind: 'active', context: mara })
  page.identity = jon
  await check({ kind: 'active', context: jon })
  expect(kinds()).toEqual(['admitted', 'checking', 'admitted'])
})

test('an account that changes while the server is asked has it asked again', async () => {
  const { page, answers, kinds, controller } = open()
  const checking = controller.refresh()
  await expect.poll(() => answers.length).toBe(1)
  page.identity = jon
  answers.shift()!({ kind: 'active', context: mara })
  await expect.poll(() => answers.length).toBe(1)
  answers.shift()!({ kind: 'active', context: jon })
  await checking
  expect(kinds()).toEqual(['admitted'])
})

test('a check that another one replaced ends with it, and only the newer one counts', async () => {
  const { answers, published, controller } = open()
  const done: string[] = []
  const first = controller.refresh().then(() => done.push('first'))
  const second = controller.refresh().then(() => done.push('second'))
  await expect.poll(() => answers.length).toBe(2)
  answers[0]!({ kind: 'rejected' })
  await Promise.resolve()
  expect(done).toEqual([])
  answers[1]!({ kind: 'active', context: mara })
  await Promise.all([first, second])
  expect(published).toMatchObject([{ kind: 'admitted', verified: true }])
  controller.dispose()
  controller.invalidate()
  expect(published).toHaveLength(1)
})
