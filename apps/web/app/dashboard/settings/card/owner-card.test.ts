import { expect, test } from 'vitest'
import { createFakeServer, settle } from '../testing/fake-server.ts'
import { createOwnerCard } from './owner-card.ts'

const CARD = {
  name: 'Robin',
  headline: null,
  city: null,
  linkedinUrl: null,
  portraitUrl: null,
  title: null,
  defaultTitle: null,
  id: null,
  handleChangeAvailableAt: null,
  expectedRevision: 1,
  handle: 'robin',
  published: false,
  email: 'r&d@müller.example',
  phone: null,
  discloseEmail: false,
  disclosePhone: false,
  phoneChannels: [],
}

async function openCard() {
  const server = createFakeServer()
  const store = createOwnerCard(server.context)
  void store.load()
  await server.last().respond(CARD)
  return { server, store }
}

test('quick changes show at once, and each save builds on the one before', async () => {
  const { server, store } = await openCard()
  void store.saveCard({ discloseEmail: true })
  void store.saveCard({ published: true })
  expect(store.getState().changes).toEqual({ discloseEmail: true, published: true })
  await settle()
  await server.last().respond({ ...CARD, discloseEmail: true, expectedRevision: 2 })
  expect(server.last().body).toMatchObject({ expectedRevision: 2, discloseEmail: true, published: true })
})

test.each([
  { title: 'a save whose answer was lost counts', stored: { published: true, expectedRevision: 2 }, isSaved: true },
  { title: 'a save that was lost is reported', stored: {}, isSaved: false },
])('$title', async ({ stored, isSaved }) => {
  const { server, store } = await openCard()
  const saving = store.saveCard({ published: true })
  await settle()
  await server.last().disconnect()
  await server.last().respond({ ...CARD, ...stored })
  expect(await saving).toBe(isSaved)
  expect(store.getState()).toMatchObject({ card: { published: isSaved }, changes: {} })
  expect(store.getState().error === null).toBe(isSaved)
})

test('after a stale refusal nothing is sent until the card is loaded again', async () => {
  const { server, store } = await openCard()
  void store.saveCard({ discloseEmail: true })
  const queued = store.saveCard({ published: true })
  await settle()
  await server.last().respond({ error: { code: 'stale_revision', message: 'Changed.' } }, 409)
  expect(await queued).toBe(false)
  expect(server.requests).toHaveLength(2)
  expect(store.getState()).toEqual({ card: CARD, changes: {}, stale: true, error: 'Changed.' })

  void store.load()
  await server.last().respond(CARD)
  expect(store.getState()).toMatchObject({ stale: false, error: null })
})

test('sharing a number that the card lacks is refused without a request', async () => {
  const { server, store } = await openCard()
  expect(await store.saveCard({ disclosePhone: true })).toBe(false)
  expect(store.getState().error).toBe('Enter an international phone number to share.')
  expect(server.requests).toHaveLength(1)
})
