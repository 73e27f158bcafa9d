import { expect, test } from 'vitest'
import { CreateContactSchema } from './contacts.ts'
import { AddGroupMemberSchema, CreateGroupFromClusterSchema } from './groups.ts'
import { InboxSplitsSaveSchema } from './inbox.ts'
import { ArchiveSchema, DraftSaveSchema, EmptyTrashSchema } from './mail.ts'
import { CreateNoteSchema } from './notes.ts'
import { CreateTaskSchema, UpdateTaskSchema } from './tasks.ts'

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const ids = (count: number) => Array.from({ length: count }, (_, number) => id(number))

const contact = { version: 1, id: id(1), fullName: ' Ada ' }
const draft = { id: id(1), connectionId: id(2), to: [{ email: 'Ada@Example.com' }] }
const attachment = { id: 'a', filename: 'a.pdf', mimeType: 'application/pdf', size: 26_214_400 }
const split = {
  slug: 'other',
  name: 'Other',
  kind: 'system',
  category: 'other',
  definition: null,
  enabled: true,
  position: 0,
  senderDomains: [],
  senderEmails: [],
  expectedRevision: null,
}
const team = { ...split, slug: 'team', category: 'team', position: 1 }
const splits = (...tabs: object[]) => ({ contract: 2, splits: tabs })
const { expectedRevision: _, ...unrevised } = split
const members = (count: number) => ids(count).map(memberId => ({ id: memberId, contactId: memberId }))
const cluster = { id: id(1), name: 'Paris', clusterKey: 'city:paris' }
const member = { id: id(1), listId: id(2), memberType: 'email' }

test.each([
  ['a contact', CreateContactSchema, contact, null],
  ['a contact with a key of its own', CreateContactSchema, { ...contact, mood: 'good' }, ''],
  ['a blank name', CreateContactSchema, { ...contact, fullName: '  ' }, 'Required'],
  [
    'a blank title',
    CreateContactSchema,
    { ...contact, currentTitle: ' ' },
    'Must not be blank — pass null to clear it.',
  ],
  ['a plain address', CreateContactSchema, { ...contact, linkedinUrl: 'http://linkedin.com/in/ada' }, ''],
  ['a note of two units a character', CreateNoteSchema, { contactId: id(1), content: '🛟'.repeat(10_000) }, null],
  [
    'a long note',
    CreateNoteSchema,
    { contactId: id(1), content: '🛟'.repeat(10_001) },
    'A note can have at most 20,000 characters.',
  ],
  ['a long reminder', CreateTaskSchema, { title: 'a'.repeat(501) }, 'A reminder can have at most 500 characters.'],
  ['500 messages', ArchiveSchema, { messageIds: ids(500) }, null],
  ['501 messages', ArchiveSchema, { messageIds: ids(501) }, ''],
  ['a draft', DraftSaveSchema, { ...draft, attachments: [attachment] }, null],
  ['too large a file', DraftSaveSchema, { ...draft, attachments: [{ ...attachment, size: 26_214_401 }] }, ''],
  ['a recipient after a blank', DraftSaveSchema, { ...draft, to: [{ email: ' ada@example.com' }] }, ''],
  ['tabs', InboxSplitsSaveSchema, splits(split, { ...team, senderDomains: ['Mail.Example.com '] }), null],
  ['a disabled team', InboxSplitsSaveSchema, splits({ ...team, enabled: false }), null],
  ['a team of nobody', InboxSplitsSaveSchema, splits(team), 'Choose at least one sender domain.'],
  ['a wrong domain', InboxSplitsSaveSchema, splits({ ...team, senderDomains: ['-a.example'] }), ''],
  [
    'a preset twice',
    InboxSplitsSaveSchema,
    splits(split, { ...split, position: 1 }),
    'Each inbox preset can be saved once.',
  ],
  [
    'a place twice',
    InboxSplitsSaveSchema,
    splits(split, { ...team, enabled: false, position: 0 }),
    'Each tab needs its own position.',
  ],
  ['a tab of no revision', InboxSplitsSaveSchema, splits(unrevised), ''],
  ['a cluster', CreateGroupFromClusterSchema, { ...cluster, members: members(8) }, null],
  ['a small cluster', CreateGroupFromClusterSchema, { ...cluster, members: members(7) }, ''],
  [
    'a doubled member',
    CreateGroupFromClusterSchema,
    { ...cluster, members: [...members(8), ...members(1)] },
    'Each person and membership must be unique.',
  ],
  ['a member without an address', AddGroupMemberSchema, member, 'email required when memberType=email'],
])('%s', (_name, schema, payload, refusal) => {
  const issue = schema.safeParse(payload).error?.issues[0]
  if (refusal === null) expect(issue).toBeUndefined()
  else expect(issue?.message).toContain(refusal)
})

test('payloads arrive in their own form', () => {
  expect(DraftSaveSchema.parse(draft)).toMatchObject({ to: [{ email: 'ada@example.com' }], subject: '', cc: [] })
  expect(EmptyTrashSchema.parse({ all: true })).toEqual({})
  expect(CreateNoteSchema.parse({ contactId: id(1), content: 'Hi', mood: 'good' })).not.toHaveProperty('mood')
  expect(UpdateTaskSchema.parse({ id: id(1), dueAt: null })).toEqual({ id: id(1), dueAt: null })
})
