import { randomUUID } from 'node:crypto'
import { open, rename, rm, type FileHandle } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { createAccountExportVerifier } from '@zenqo/contracts/account-export-verifier.ts'
import type { SessionResponse } from '../../../platform/desktop-shell.ts'

/**
 * Streams the server's export into a hidden file beside its destination, and moves it there once the whole of it has
 * arrived and is proven complete. On any failure nothing is left behind, and an older file stays as it was.
 */
export async function saveAccountExport(
  response: SessionResponse,
  destination: string,
  owner: { userId: string; workspaceId: string },
  signal: AbortSignal,
): Promise<{ filename: string; totalRecords: number }> {
  const isExport = response.headers['content-type']?.startsWith('application/x-ndjson')
  if (response.status < 200 || response.status > 299 || !isExport) throw new Error('Export could not be downloaded.')

  const partial = join(dirname(destination), `.zenqo-export-${randomUUID()}.part`)
  const file = await open(partial, 'wx', 0o600)
  try {
    const totalRecords = await receive(response.body, file, owner, signal).finally(() => file.close())
    signal.throwIfAborted()
    await rename(partial, destination)
    return { filename: basename(destination), totalRecords }
  } finally {
    await rm(partial, { force: true })
  }
}

async function receive(
  body: AsyncIterable<Uint8Array>,
  file: FileHandle,
  owner: { userId: string; workspaceId: string },
  signal: AbortSignal,
) {
  const verifier = createAccountExportVerifier(owner)
  for await (const piece of body) {
    signal.throwIfAborted()
    verifier.append(piece)
    await file.appendFile(piece)
  }
  const { complete } = verifier.finish()
  await file.sync()
  return complete.totalRecords
}
