import { readServer } from '@zenqo/hooks/server/call-server.ts'

/** Enough for a large file on a slow line. The host ends a download that falls silent. */
export const DOWNLOAD_TIMEOUT_MS = 30 * 60_000

/** Asks the user where to save. Returns false when they cancel, and throws when the file can't be written. */
export async function saveFile(name: string, content: Blob): Promise<boolean> {
  const bytes = new Uint8Array(await content.arrayBuffer())
  const result = (await globalThis.zenqoDesktop?.saveFile({ name, bytes })) ?? 'failed'
  if (result === 'failed') throw new Error('The file could not be saved.')
  return result === 'saved'
}

/** Fetches a file from the product server and saves it. A download link would miss the proxy and save the index page. */
export async function saveServerFile(path: string, name: string): Promise<boolean> {
  const content = await readServer(path, { timeoutMs: DOWNLOAD_TIMEOUT_MS }, response => response.blob())
  return saveFile(name, content)
}
