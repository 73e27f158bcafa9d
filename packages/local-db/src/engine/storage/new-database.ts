/** One file or directory of a database's data directory. */
export interface DirectoryEntry {
  /** From the data directory on: "/base/5/1259". */
  path: string
  /** POSIX mode with its type bits. */
  mode: number
  /** Directories have none. What `size` says beyond them are zeros. */
  contents?: Uint8Array<ArrayBuffer>
  size?: number
}

/**
 * Reads the new database that the build ships, compressed: the length of a list, the list as JSON (path, mode, and
 * for a file its size and how much of that follows), and then the bytes of all files in its order.
 */
export async function unpackNewDatabase(shipped: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<DirectoryEntry[]> {
  const bytes = await new Response(shipped.pipeThrough(new DecompressionStream('gzip'))).arrayBuffer()
  const listEnd = 4 + new DataView(bytes).getUint32(0)
  const list: [path: string, mode: number, size: number | null, length: number | null][] = JSON.parse(
    new TextDecoder().decode(bytes.slice(4, listEnd)),
  )
  let at = listEnd
  return list.map(([path, mode, size, length]) => {
    if (size === null || length === null) return { path, mode }
    at += length
    return { path, mode, size, contents: new Uint8Array(bytes, at - length, length) }
  })
}
