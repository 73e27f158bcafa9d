import { render } from '@zenqo/ui/testing/render.ts'
import { Activity, useInsertionEffect } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useOwnerProfile } from './use-owner-profile.ts'

const ID = '7d1f0d6e-0000-4000-8000-000000000001'
const EMPTY = [
  'headline',
  'city',
  'linkedinUrl',
  'portraitUrl',
  'photoUpdatedAt',
  'profileCheckedAt',
  'signInEmail',
  'signInProvider',
]
const profileAt = (expectedRevision: string, name = 'Robin') => ({
  ...Object.fromEntries(EMPTY.map(field => [field, null])),
  name,
  expectedRevision,
  contactId: ID,
  photoSource: 'unavailable',
})

test('the draft outlasts hiding and a conflict, which blocks saving until the latest version is loaded; a lost answer is no failure', async () => {
  let revision = '1'
  let losesAnswer = false
  const saved: string[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    if (!body) return Response.json(profileAt(revision, saved.at(-1)))
    const draft = JSON.parse(String(body))
    saved.push(draft.name)
    if (losesAnswer) throw new TypeError('Failed to fetch')
    return Response.json(profileAt('3', draft.name), { status: draft.expectedRevision === revision ? 200 : 409 })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  let owner!: ReturnType<typeof useOwnerProfile>
  function View() {
    const current = useOwnerProfile({ userId: ID, workspaceId: ID })
    useInsertionEffect(() => void (owner = current))
    return null
  }
  const view = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <View />
    </Activity>
  )
  const show = render(view('visible'))
  await expect.poll(() => owner.draft).not.toBeNull()
  owner.setDraft({ ...owner.draft!, name: ' Robyn ' })
  revision = '2'
  show(view('hidden'))
  show(view('visible'))
  await expect.poll(() => owner.dirty).toBe(true)

  expect([await owner.save(), await owner.save()]).toEqual([null, null])
  await expect.poll(() => owner).toMatchObject({ stale: true, draft: { name: ' Robyn ' } })
  owner.load()
  await expect.poll(() => owner.stale).toBe(false)
  expect(await owner.save({ ...owner.draft!, name: 'Rob' })).toMatchObject({ name: 'Rob' })
  expect(saved).toEqual(['Robyn', 'Rob'])
  losesAnswer = true
  expect(await owner.save({ ...owner.draft!, name: 'Robin' })).toMatchObject({ name: 'Robin' })
})
