import type { ContactEditorRecord } from '@zenqo/contracts/contact-editing.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { addContactEmail } from '../add-contact-email.ts'
import { changesToSave, holdsValues, valuesFromContact } from './contact-changes.ts'
import { matchingContactCompanies } from './editor-values.ts'

const scope = { userId: crypto.randomUUID(), workspaceId: crypto.randomUUID() }
const RECORD: ContactEditorRecord = {
  id: crypto.randomUUID(),
  revision: 'a'.repeat(32),
  fullName: 'Ann Low',
  currentCompanyName: 'Quay',
  currentCompanyGid: crypto.randomUUID(),
  currentTitle: 'Lead',
  primaryEmail: 'ann@quay.example',
  workEmail: null,
  personalEmail: null,
  phoneNumber: null,
  locationName: 'Oslo',
  linkedinUrl: null,
  photoUrl: null,
  relationshipType: 'lead',
  latitude: '59.9',
  longitude: '10.7',
  locationCity: 'Oslo',
  locationCountry: 'Norway',
  updatedAt: '2026-01-01T00:00:00Z',
}

afterEach(() => vi.unstubAllGlobals())

test.each([
  [{ fullName: ' Ann Low ', relationshipType: '' as const }, {}],
  [{ currentTitle: ' ' }, { currentTitle: null }],
  [{ currentCompanyGid: null }, { currentCompanyName: 'Quay', currentCompanyGid: null }],
  [{ workEmail: 'ann@new.example' }, { workEmail: 'ann@new.example', primaryEmail: 'ann@new.example' }],
  [
    { workEmail: '', personalEmail: 'ann@home.example' },
    { workEmail: null, personalEmail: 'ann@home.example', primaryEmail: 'ann@home.example' },
  ],
  [{ personalEmail: 'ann@home.example' }, { personalEmail: 'ann@home.example' }],
  [{ removedIdentityIds: ['x'] }, { removedIdentityIds: ['x'] }],
])('editing %j sends %j', (edit, changes) => {
  expect(changesToSave({ ...valuesFromContact(RECORD), ...edit }, RECORD)).toStrictEqual(changes)
})

test('a person’s only address can be corrected also beside a personal one', () => {
  const record = { ...RECORD, personalEmail: 'ann@home.example' }
  const values = { ...valuesFromContact(record), workEmail: 'ann@new.example' }
  const changes = { workEmail: 'ann@new.example', primaryEmail: 'ann@new.example' }
  expect(changesToSave(values, record)).toEqual(changes)
  expect(holdsValues({ ...record, ...changes }, values)).toBe(true)
})

test.each([
  ['workEmail', {}],
  ['personalEmail', {}],
  ['personalEmail', { workEmail: 'ann@quay.example' }],
] as const)('an address in "%s" is the one to write to if there was none', (field, held) => {
  const record = { ...RECORD, primaryEmail: null, ...held }
  const values = { ...valuesFromContact(record), [field]: 'ann@home.example' }
  const primaryEmail = record.workEmail ?? 'ann@home.example'
  expect(changesToSave(values, record)).toEqual({ [field]: 'ann@home.example', primaryEmail })
})

test('an unplaced location is sent again without a change', () => {
  const record = { ...RECORD, latitude: null, longitude: null }
  expect(changesToSave(valuesFromContact(record), record)).toEqual({ locationName: 'Oslo' })
})

const written = [{ primaryEmail: 'new@quay.example', expectedRevision: RECORD.revision }]
const removed = [{ primaryEmail: null, expectedRevision: RECORD.revision }]
test.each([
  ['replaces the address that it names', { replacing: 'Ann@quay.example' }, { email: 'new@quay.example' }, written],
  ['keeps an address that was set meanwhile', { replacing: null }, { email: 'ann@quay.example' }, []],
  ['removes the address that it names', { email: null, replacing: 'ann@quay.example' }, { ok: true }, removed],
  ['removes no other address', { email: null, replacing: 'new@quay.example' }, { ok: true }, []],
  ['refuses half an address', { email: 'new@quay' }, { message: 'Enter a full email address.' }, []],
  ['distrusts a response for another user', { userId: crypto.randomUUID() }, { ok: false }, []],
])('addContactEmail %s', async (_, input, result, patches) => {
  const bodies: unknown[] = []
  vi.stubGlobal('fetch', async (_path: string, { body }: { body?: string }) => {
    if (body) bodies.push(JSON.parse(body))
    return Response.json({ ...scope, data: RECORD })
  })
  expect(await addContactEmail({ ...scope, contactId: RECORD.id, email: ' New@quay.example', ...input })).toMatchObject(
    result,
  )
  expect(bodies).toEqual(patches)
})

test('a company is offered by its whole name, though many others have that in theirs', () => {
  const companies = ['Birch Singapore', 'Boxing Club', 'Cedar Singapore', 'ING', 'Ingram'].map(name => ({
    globalCompanyId: name,
    name,
  }))
  expect(matchingContactCompanies(companies, ' ing').map(({ name }) => name)).toEqual(['ING', 'Ingram', 'Boxing Club'])
})
