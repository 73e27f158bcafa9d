import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** "Downloaded, and not opened yet." */
const FLAGS = '0081'

/** Has macOS ask before it opens a program among the files that strangers send. */
export async function quarantine(path: string, now: number): Promise<void> {
  const downloadedAt = Math.floor(now / 1000).toString(16)
  const mark = `${FLAGS};${downloadedAt};Zenqo;`
  // Some volumes keep no such marks, and the file is saved all the same.
  await promisify(execFile)('/usr/bin/xattr', ['-w', 'com.apple.quarantine', mark, path]).catch(() => {})
}
