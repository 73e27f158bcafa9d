import { newFile, type FileContents, readBytes, resize, writeBytes } from './file-contents.ts'

export interface SavedFile {
  /** From the mounted directory on: "/base/5/1259". */
  path: string
  /** POSIX mode with its type bits. */
  mode: number
  /** In milliseconds since the Unix epoch. */
  modifiedAt: number
  /** Directories have none. */
  file?: FileContents
}

export interface FileNode {
  name: string
  mode: number
  /** In milliseconds since the Unix epoch, as all its times. */
  mtime: number
  ctime: number
  /** The root's parent is the root. */
  parent: FileNode
  /** A directory's entries, by name. */
  contents: Record<string, FileNode>
  /** How long the runtime takes the file to be. */
  usedBytes: number
  node_ops: object
  stream_ops: object
  /** Only files have it. */
  file?: FileContents
}

/** What is used of the runtime that the backend is compiled for, and of its own file system in memory. */
export interface Runtime {
  FS: {
    isDir(mode: number): boolean
    isFile(mode: number): boolean
    mkdirTree(path: string): void
    mount(type: { mount(): FileNode }, options: object, path: string): unknown
    ErrnoError: new (errno: number) => Error
  }
  MEMFS: {
    createNode(parent: FileNode | null, name: string, mode: number, device: number): FileNode
    ops_table: { dir: { node: DirectoryOperations }; file: { node: FileOperations; stream: object } }
  }
}

interface DirectoryOperations {
  unlink(parent: FileNode, name: string): void
  rmdir(parent: FileNode, name: string): void
  rename(node: FileNode, parent: FileNode, name: string): void
}

interface FileOperations {
  setattr(node: FileNode, attributes: { size?: number | undefined }): void
}

export interface DatabaseFiles {
  /** Files and directories that changed, or whose attributes did, since this was last emptied. */
  changed: Set<FileNode>
  /** Paths at which something was removed. Something new may have taken its place. */
  removed: Set<string>
  /** Adds what the store has, without counting it as a change. Directories come before what is in them. */
  add(entry: SavedFile): FileNode
  find(path: string): FileNode | undefined
}

const DIRECTORY = 0o040_755
const NOT_PERMITTED = 63
const INPUT_OUTPUT_ERROR = 29

/** A file system in memory under `directory` that knows what changed, down to the piece of a file. */
export function mountDatabaseFiles({ FS, MEMFS }: Runtime, directory: string): DatabaseFiles {
  const changed = new Set<FileNode>()
  const removed = new Set<string>()
  const inMemory = MEMFS.ops_table.dir.node

  const directoryOperations = {
    ...inMemory,
    mknod: createNode,
    unlink(parent: FileNode, name: string) {
      forget(parent.contents[name])
      inMemory.unlink(parent, name)
    },
    rmdir(parent: FileNode, name: string) {
      const node = parent.contents[name]
      inMemory.rmdir(parent, name)
      forget(node)
    },
    rename(node: FileNode, parent: FileNode, name: string) {
      // The database renames files alone; a directory would take its files' paths along.
      if (FS.isDir(node.mode)) throw new FS.ErrnoError(NOT_PERMITTED)
      forget(node)
      forget(parent.contents[name])
      inMemory.rename(node, parent, name)
      changed.add(node)
    },
  }

  const fileOperations = {
    ...MEMFS.ops_table.file.node,
    setattr(node: FileNode, { size, ...attributes }: { size?: number }) {
      MEMFS.ops_table.file.node.setattr(node, attributes)
      if (size !== undefined) change(node, file => resize(file, size))
      changed.add(node)
    },
  }

  const streamOperations = {
    ...MEMFS.ops_table.file.stream,
    mmap: undefined,
    read({ node }: { node: FileNode }, target: Uint8Array, offset: number, length: number, position: number) {
      return readOrFail(() => readBytes(node.file!, target.subarray(offset, offset + length), position))
    },
    write({ node }: { node: FileNode }, source: Uint8Array, offset: number, length: number, position: number) {
      change(node, file => writeBytes(file, source.subarray(offset, offset + length), position))
      return length
    },
  }

  function change(node: FileNode, apply: (file: FileContents) => void) {
    readOrFail(() => apply(node.file!))
    node.usedBytes = node.file!.size
    node.mtime = node.ctime = Date.now()
    changed.add(node)
  }

  /** The backend can answer a failed read from the store with an error of its own; any other failure would end it. */
  function readOrFail<T>(read: () => T): T {
    try {
      return read()
    } catch {
      throw new FS.ErrnoError(INPUT_OUTPUT_ERROR)
    }
  }

  function createNode(parent: FileNode | null, name: string, mode: number, device: number): FileNode {
    const node = MEMFS.createNode(parent, name, mode, device)
    if (FS.isDir(mode)) node.node_ops = directoryOperations
    if (FS.isFile(mode)) {
      node.node_ops = fileOperations
      node.stream_ops = streamOperations
      node.file = newFile()
    }
    if (parent) changed.add(node)
    return node
  }

  function forget(node: FileNode | undefined) {
    if (!node) return
    changed.delete(node)
    removed.add(pathOf(node))
  }

  const nodeAt = (names: string[]) =>
    names.reduce<FileNode | undefined>((directory, name) => directory?.contents[name], root)

  FS.mkdirTree(directory)
  const root = createNode(null, '/', DIRECTORY, 0)
  FS.mount({ mount: () => root }, {}, directory)

  return {
    changed,
    removed,
    add({ path, mode, modifiedAt, file }) {
      const names = path.slice(1).split('/')
      const name = names.pop()!
      const node = createNode(nodeAt(names)!, name, mode, 0)
      node.mtime = node.ctime = modifiedAt
      if (file) {
        node.file = file
        node.usedBytes = file.size
      }
      changed.delete(node)
      return node
    },
    find: path => nodeAt(path.slice(1).split('/')),
  }
}

/** From the mounted directory on: "/base/5/1259". */
export function pathOf(node: FileNode): string {
  return node.parent === node ? '' : `${pathOf(node.parent)}/${node.name}`
}
