import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { gzipSync } from 'node:zlib'

/** @typedef {import('@electric-sql/pglite').PGlite['Module']['FS']} Files */
/** @typedef {{ path: string, mode: number, contents?: Uint8Array }} Entry */

/** Writes the data directory of an engine that has closed as one file. Nobody sees half of it. */
export function packDirectory(
  /** @type {Files} */ files,
  /** @type {string} */ directory,
  /** @type {string} */ target,
) {
  mkdirSync(dirname(target), { recursive: true })
  const staging = `${target}.${process.pid}`
  writeFileSync(staging, gzipSync(pack(entriesUnder('')), { level: 9 }))
  renameSync(staging, target)

  /** @returns {Entry[]} */
  function entriesUnder(/** @type {string} */ folder) {
    const names = files
      .readdir(directory + folder)
      .filter((/** @type {string} */ name) => name !== '.' && name !== '..')
    return names.sort().flatMap((/** @type {string} */ name) => {
      const path = `${folder}/${name}`
      const { mode } = files.stat(directory + path)
      if (files.isDir(mode)) return [{ path, mode }, ...entriesUnder(path)]
      return [{ path, mode, contents: files.readFile(directory + path) }]
    })
  }
}

/** As `storage/new-database.ts` of the engine unpacks it. Zeros at the end of a file are left out. */
function pack(/** @type {Entry[]} */ entries) {
  const files = entries.map(({ path, mode, contents }) => {
    const length = (contents?.findLastIndex(byte => byte !== 0) ?? -1) + 1
    return { listed: [path, mode, contents?.length, contents && length], bytes: contents?.subarray(0, length) }
  })
  const list = Buffer.from(JSON.stringify(files.map(({ listed }) => listed)))
  const listLength = Buffer.alloc(4)
  listLength.writeUInt32BE(list.length)
  return Buffer.concat([listLength, list, ...files.flatMap(({ bytes }) => bytes ?? [])])
}
