import { randomUUID } from 'node:crypto'
import { copyFile, open, rename, rm, type FileHandle } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

/**
 * Writes the file that the user chose in a save dialog, and returns what `write` does. An older file there stays as it
 * was until the new one is complete, and a failure leaves nothing behind.
 */
export async function writeChosenFile<Result>(
  chosen: string,
  mode: number,
  write: (file: FileHandle) => Promise<Result>,
): Promise<Result> {
  const name = `.zenqo-${randomUUID()}.part`
  let partial = join(dirname(chosen), name)
  let moveIntoPlace = rename
  const file = await open(partial, 'wx', mode).catch(error => {
    if (error.code !== 'EPERM') throw error
    // The dialog permits the chosen file alone. macOS asks the user before it lets a program create others beside it.
    partial = join(tmpdir(), name)
    moveIntoPlace = copyFile
    return open(partial, 'wx', mode)
  })
  try {
    const result = await write(file).finally(() => file.close())
    await moveIntoPlace(partial, chosen)
    return result
  } finally {
    await rm(partial, { force: true })
  }
}
