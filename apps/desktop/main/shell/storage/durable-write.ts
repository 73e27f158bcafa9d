import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Puts `content` into the file `target`, readable by its owner only. Whatever happens on the way, the file holds
 * either its old content or the new one, and once this returns, the new one survives a crash.
 *
 * `temporary` is a path in the same directory that nothing else uses.
 */
export function writeDurably(target: string, temporary: string, content: string | Uint8Array): void {
  // A text that is written as it is first gets memory for three bytes a letter, which is slow with megabytes.
  const bytes = typeof content === 'string' ? Buffer.from(content) : content
  mkdirSync(dirname(target), { recursive: true })
  const file = openSync(temporary, 'wx', 0o600)
  try {
    flushAndClose(file, () => writeFileSync(file, bytes))
    renameSync(temporary, target)
    // The directory holds the new name.
    flushAndClose(openSync(dirname(target), 'r'))
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

function flushAndClose(descriptor: number, write?: () => void) {
  try {
    write?.()
    fsyncSync(descriptor)
  } finally {
    closeSync(descriptor)
  }
}
