import { z } from 'zod'
import { timestamp, uuid } from './fields.ts'

// An account export is a file of lines: the manifest, one line a record, and the footer, each ended by a newline.

export const accountExportManifestSchema = z.strictObject({
  kind: z.literal('manifest'),
  format: z.literal('zenqo.account-export'),
  version: z.literal(1),
  exportId: uuid,
  userId: uuid,
  requestWorkspaceId: uuid,
  createdAt: timestamp,
  scope: z.literal('owned-data-in-current-memberships'),
  account: z.strictObject({ email: z.string().nullable(), provider: z.string().nullable() }),
  collections: z.array(z.strictObject({ name: z.string(), fields: z.array(z.string()) })),
  excluded: z.array(z.string()),
})
export type AccountExportManifest = z.infer<typeof accountExportManifestSchema>

const count = z.int().min(0)
export const accountExportCompleteSchema = z.strictObject({
  kind: z.literal('complete'),
  exportId: uuid,
  totalRecords: count,
  /** By the name of the collection. */
  counts: z.record(z.string(), count),
})
export type AccountExportComplete = z.infer<typeof accountExportCompleteSchema>

/** Proves that a download is the whole export of the user who asked for it, without holding more than its two ends. */
export interface AccountExportVerifier {
  /** Takes the next bytes. Throws at the first thing that is wrong. */
  append(bytes: Uint8Array): void
  /** Throws unless the export is complete. */
  finish(): { manifest: AccountExportManifest; complete: AccountExportComplete }
}

/** The longest manifest, and how much of the end is kept for the footer, in UTF-16 code units. */
const MAX_LINE_LENGTH = 65_536

export function createAccountExportVerifier(owner: { userId: string; workspaceId: string }): AccountExportVerifier {
  const decoder = new TextDecoder('utf-8', { fatal: true })
  let manifest: AccountExportManifest | null = null
  let firstLine = ''
  let tail = ''
  let lines = 0

  const accept = (text: string) => {
    lines += countNewlines(text)
    if (!manifest) acceptFirstLine(text)
    tail = text.length >= MAX_LINE_LENGTH ? text.slice(-MAX_LINE_LENGTH) : (tail + text).slice(-MAX_LINE_LENGTH)
  }
  const acceptFirstLine = (text: string) => {
    const end = text.indexOf('\n')
    firstLine += end < 0 ? text : text.slice(0, end)
    if (firstLine.length > MAX_LINE_LENGTH) throw new Error('Export manifest is too large.')
    if (end < 0) return
    const read = accountExportManifestSchema.parse(JSON.parse(firstLine))
    if (read.userId !== owner.userId || read.requestWorkspaceId !== owner.workspaceId) {
      throw new Error('Export account changed.')
    }
    manifest = read
    firstLine = ''
  }

  return {
    append: bytes => accept(decoder.decode(bytes, { stream: true })),
    finish() {
      accept(decoder.decode())
      if (!manifest || !tail.endsWith('\n')) throw new Error('Export did not complete.')
      const lastLine = tail.slice(tail.lastIndexOf('\n', tail.length - 2) + 1)
      const complete = accountExportCompleteSchema.parse(JSON.parse(lastLine))
      if (!addsUp(manifest, complete, lines - 2)) throw new Error('Export is incomplete.')
      return { manifest, complete }
    },
  }
}

function addsUp(
  manifest: AccountExportManifest,
  { exportId, totalRecords, counts }: AccountExportComplete,
  records: number,
) {
  return (
    exportId === manifest.exportId &&
    totalRecords === records &&
    Object.keys(counts).length === manifest.collections.length &&
    manifest.collections.every(({ name }) => Object.hasOwn(counts, name)) &&
    Object.values(counts).reduce((sum, each) => sum + each, 0) === totalRecords
  )
}

function countNewlines(text: string) {
  let found = 0
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) found++
  return found
}
