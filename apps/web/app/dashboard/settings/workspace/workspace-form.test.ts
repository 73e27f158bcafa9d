/*
 * Drives the workspace form against a fake server, to pin down when a draft survives a reload, a
 * conflict or a refused name. Each test starts from a form that has loaded "Personal" at revision
 * r1.
 */
import { expect, test } from 'vitest'
import { createFakeServer, SCOPE } from '../testing/fake-server.ts'
import { createWorkspaceForm } from './workspace-form.ts'

const saved = (name: string, revision: string) => ({
  id: SCOPE.workspaceId,
  name,
  revision,
  isPersonal: true,
  createdAt: '2026-01-01T00:00:00Z',
  canRename: true,
  members: [],
})

async function openForm() {
  const server = createFakeServer()
  const form = createWorkspaceForm(server.context)
  void form.load()
  await server.last().respond(saved('Personal', 'r1'))
  return { server, form }
}

test('a reload replaces a clean name, and keeps one that was edited while it ran', async () => {
  const { server, form } = await openForm()
  void form.load()
  await server.last().respond(saved('Harbour', 'r2'))
  expect(form.getState().name).toBe('Harbour')

  // The edit has to fall between the request and its response, because the form looks for a draft
  // only when the response arrives.
  void form.load()
  form.setName('Dock')
  await server.last().respond(saved('Quay', 'r3'))
  expect(form.getState()).toMatchObject({ name: 'Dock', workspace: { name: 'Quay' } })
})

test('after a conflict the draft stays, and is saved with the reloaded revision', async () => {
  const { server, form } = await openForm()
  form.setName(' Dock ')
  void form.save()
  // This load must do nothing while the save runs, so the last request is still the PATCH.
  void form.load()
  expect(server.last().route).toBe('PATCH /api/workspace')
  await server.last().respond({}, 409)
  expect(form.getState().error).toMatch(/changed elsewhere/)

  void form.load()
  await server.last().respond(saved('Quay', 'r2'))
  void form.save()
  // The blanks around " Dock " are gone, and r2 comes from the reload, not from the first load.
  expect(server.last().body).toEqual({ name: 'Dock', revision: 'r2' })
  await server.last().respond(saved('Dock', 'r3'))
  expect(form.isDirty()).toBe(false)
})

test('a blank name is refused without a request', async () => {
  const { server, form } = await openForm()
  form.setName('  ')
  await form.save()
  expect(form.getState().error).toMatch(/1 to 255/)
  // The one request is the load in `openForm`.
  expect(server.requests).toHaveLength(1)
})
