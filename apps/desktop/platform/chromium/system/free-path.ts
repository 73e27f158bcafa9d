import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'

/** This shell has no save dialog to ask before a file is replaced, so it numbers the name as a browser does. */
export function freePath(directory: string, fileName: string): string {
  const { name, ext } = parse(fileName)
  let path = join(directory, fileName)
  for (let copy = 1; existsSync(path); copy++) path = join(directory, `${name} (${copy})${ext}`)
  return path
}
