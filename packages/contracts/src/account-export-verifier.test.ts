/*
 * Feeds sound and damaged account exports to the verifier and checks which pass and with what
 * error the others fail. `file` writes values as lines of JSON, and `verify` hands their bytes
 * over piece by piece, as a download would bring them, then asks for the verdict. Errors may come
 * from either step, so the failing cases wrap both.
 */
import { expect, test } from 'vitest'
import { createAccountExportVerifier } from './account-export-verifier.ts'

const owner = { userId: '7d1f0d6e-0000-4000-8000-000000000001', workspaceId: '7d1f0d6e-0000-4000-8000-000000000002' }
const exportId = '7d1f0d6e-0000-4000-8000-000000000003'

const manifest = {
  kind: 'manifest',
  format: 'zenqo.account-export',
  version: 1,
  exportId,
  userId: owner.userId,
  requestWorkspaceId: owner.workspaceId,
  createdAt: '2026-01-05T09:00:00.000Z',
  scope: 'owned-data-in-current-memberships',
  account: { email: 'mara@example.com', provider: null },
  collections: [
    { name: 'people', fields: ['name'] },
    { name: 'notes', fields: ['body'] },
  ],
  excluded: [],
}
const footer = { kind: 'complete', exportId, totalRecords: 3, counts: { people: 2, notes: 1 } }
/**
 * The characters take two, three and four bytes in UTF-8, so pieces of 1 or 7 bytes cut through
 * them. The last record alone has 120,000 bytes of balloons.
 */
const records = [{ name: 'Zoë' }, { name: '李娜' }, { body: '🎈'.repeat(30_000) }]

/**
 * The last line gets its newline too; `finish` takes an export without it for incomplete.
 */
const file = (...lines: unknown[]) => lines.map(line => `${JSON.stringify(line)}\n`).join('')

/** Feeds the text in pieces that cut lines and characters. */
function verify(text: string, pieceBytes = 1000) {
  const verifier = createAccountExportVerifier(owner)
  const bytes = new TextEncoder().encode(text)
  // An empty text never reaches `append`, so there `finish` has to notice that nothing came.
  for (let at = 0; at < bytes.length; at += pieceBytes) verifier.append(bytes.subarray(at, at + pieceBytes))
  return verifier.finish()
}

test.each([1, 7, 1000, 1_000_000])('a whole export passes in pieces of %i bytes', pieceBytes => {
  expect(verify(file(manifest, ...records, footer), pieceBytes)).toEqual({ manifest, complete: footer })
})

test('an export of nothing passes', () => {
  // Both collections stay listed with 0, since the footer must have a count for each one in the
  // manifest.
  const empty = { ...footer, totalRecords: 0, counts: { people: 0, notes: 0 } }
  expect(verify(file(manifest, empty)).complete).toEqual(empty)
})

// Each message need only be part of the error; `more` and `kind` are keys that the schemas
// complain about. After a cut, the last line is a record, which fails as a footer for want of
// `kind`. A lost record leaves 2 lines against a total of 3. With `people: 3` alone the sum is
// right but a collection is missing, and 65,537 characters without a newline are one over the
// limit.
test.each([
  ['another user', file({ ...manifest, userId: exportId }, ...records, footer), 'Export account changed.'],
  ['another workspace', file({ ...manifest, requestWorkspaceId: exportId }, footer), 'Export account changed.'],
  ['a key too many in the manifest', file({ ...manifest, more: 1 }, ...records, footer), 'more'],
  ['a manifest without end', 'x'.repeat(65_537), 'Export manifest is too large.'],
  ['nothing', '', 'Export did not complete.'],
  ['no last newline', file(manifest, ...records, footer).trimEnd(), 'Export did not complete.'],
  ['a cut after a record', file(manifest, ...records.slice(0, 2)), 'kind'],
  ['a lost record', file(manifest, ...records.slice(1), footer), 'Export is incomplete.'],
  ['the footer of another export', file(manifest, ...records, { ...footer, exportId: owner.userId }), 'incomplete'],
  ['a collection without count', file(manifest, ...records, { ...footer, counts: { people: 3 } }), 'incomplete'],
  ['an unknown collection', file(manifest, ...records, { ...footer, counts: { people: 2, else: 1 } }), 'incomplete'],
  [
    'counts that do not add up',
    file(manifest, ...records, { ...footer, counts: { people: 2, notes: 2 } }),
    'incomplete',
  ],
])('%s fails', (_, text, message) => {
  expect(() => verify(text)).toThrow(message)
})

test('bytes that are no UTF-8 fail', () => {
  const verifier = createAccountExportVerifier(owner)
  verifier.append(new TextEncoder().encode(file(manifest)))
  // 0xff occurs nowhere in UTF-8. The decoder is fatal, so `append` itself throws and doesn't
  // leave it to `finish`.
  expect(() => verifier.append(Uint8Array.of(0x22, 0xff, 0x22))).toThrow(/encoded/)
})
