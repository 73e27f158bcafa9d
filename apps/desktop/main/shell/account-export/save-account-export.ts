import type { FileHandle } from 'node:fs/promises'
import { basename } from 'node:path'
import { createAccountExportVerifier } from '@zenqo/contracts/account-export-verifier.ts'
import type { SessionResponse } from '../../../platform/desktop-shell.ts'
import { writeChosenFile } from '../save-file/write-chosen-file.ts'

/** Streams the server's export to its destination, where it appears once all of it has arrived and proven complete. */
export async function saveAccountExport(
  response: SessionResponse,
  destination: string,
  owner: { userId: string; workspaceId: string },
  signal: AbortSignal,
): Promise<{ filename: string; totalRecords: number }> {
  const isExport = response.headers['content-type']?.startsWith('application/x-ndjson')
  if (response.status < 200 || response.status > 299 || !isExport) throw new Error('Export could not be downloaded.')

  const totalRecords = await writeChosenFile(destination, 0o600, file => receive(response.body, file, owner, signal))
  return { filename: basename(destination), totalRecords }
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
  signal.throwIfAborted()
  return complete.totalRecords
}
