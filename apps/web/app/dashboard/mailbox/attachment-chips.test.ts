import { expect, test } from 'vitest'
import {
  attachmentBadge,
  attachmentSizeLabel,
  forwardedAttachments,
  visibleAttachmentChips,
} from './attachment-chips.ts'

const REPORT = { id: 'r', filename: 'Report.pdf', mimeType: 'application/pdf', size: 10 }
const STORED = [
  REPORT,
  { id: 'l', filename: 'logo.png', mimeType: 'image/png', size: 5, contentId: '<Logo-1>' },
  { id: 'n', name: 'notes.txt', contentType: 'text/plain', size: 5 },
  { id: 'nameless' },
  null,
]

test.each([
  [null, false, 'Report.pdf notes.txt'],
  ['<img src="CID:%3Clogo-1%3E">', true, 'Report.pdf notes.txt'],
  ['<p>No image</p>', true, 'Report.pdf logo.png notes.txt'],
])('with the body %s (loaded: %s) the chips are %s', (html, loaded, names) => {
  expect(
    visibleAttachmentChips(STORED, { html, loaded })
      .map(chip => chip.filename)
      .join(' '),
  ).toBe(names)
})

test('a forward carries the images of its body as far as they fit, but no incomplete entries', () => {
  const logo = STORED[1]
  const body = { html: 'cid:logo-1', loaded: true }
  expect(forwardedAttachments(STORED, body)).toEqual([REPORT, logo])
  const large = { ...REPORT, size: 25 * 1024 * 1024 - 4 }
  expect(forwardedAttachments([large, logo], body)).toEqual([large])
  expect(forwardedAttachments([...Array.from({ length: 10 }, () => REPORT), logo], body)).toHaveLength(10)
})

test('sizes and badges', () => {
  expect([999, 1500, 999_999, 2_340_000, 12_600_000].map(attachmentSizeLabel)).toEqual([
    '999 B',
    '2 KB',
    '1000 KB',
    '2.3 MB',
    '13 MB',
  ])
  expect(['a.tar.gz', 'a.markdown', 'plain'].map(attachmentBadge)).toEqual(['GZ', 'FILE', 'FILE'])
})
