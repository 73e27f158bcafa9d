export const PIECE_BYTES = 32_768
/** To read so many pieces at once takes about as long as to read five one by one. */
const PIECES_READ_AT_ONCE = 32
/**
 * A screen's rows lie scattered over their table. When more than this share of a file's pieces was read one by one, the
 * backend is going through the whole table.
 */
const PICKED_SHARE = 1 / 16

/** A file's bytes, in pieces of equal length. What is neither in a piece nor in the store is zeros. */
export interface FileContents {
  size: number
  /** Each with a buffer of its own, since the store copies whole buffers. They may end early, where only zeros follow. */
  pieces: (Uint8Array<ArrayBuffer> | undefined)[]
  /** Where pieces come from that nobody has touched yet. */
  stored: Blob | null
  /** How often a piece was read from there by itself. */
  singleReads: number
  /** Pieces written since they were last saved. */
  changed: Set<number>
  /** Whether the file is new or was cut, so that what the store has of it no longer counts. */
  remade: boolean
}

/** Only workers can read from the store at the moment that bytes are needed. */
declare const FileReaderSync: (new () => { readAsArrayBuffer(blob: Blob): ArrayBuffer }) | undefined
const storeReader = typeof FileReaderSync === 'undefined' ? null : new FileReaderSync()
export const canReadWhenNeeded = storeReader !== null

export const newFile = (): FileContents => ({
  size: 0,
  pieces: [],
  stored: null,
  singleReads: 0,
  changed: new Set(),
  remade: true,
})

/** A file that the store has. Give a blob only where it can be read when needed. */
export function storedFile(contents: Uint8Array<ArrayBuffer> | Blob): FileContents {
  const file: FileContents = { ...newFile(), remade: false }
  if (contents instanceof Blob) return { ...file, size: contents.size, stored: contents }
  for (let at = 0; at < contents.length; at += PIECE_BYTES) {
    overlayPiece(file, at / PIECE_BYTES, contents.subarray(at, at + PIECE_BYTES))
  }
  return file
}

/** Puts a piece that was saved later over what the file has there. */
export function overlayPiece(file: FileContents, index: number, contents: Uint8Array<ArrayBuffer>): void {
  const ownsBuffer = contents.length === contents.buffer.byteLength
  file.pieces[index] = ownsBuffer ? contents : contents.slice()
  file.size = Math.max(file.size, index * PIECE_BYTES + contents.length)
}

export const pieceCount = (file: FileContents) => Math.ceil(file.size / PIECE_BYTES)

/** Reads into `target` from its start; returns how many bytes there were. */
export function readBytes(file: FileContents, target: Uint8Array, position: number): number {
  const length = Math.max(0, Math.min(target.length, file.size - position))
  forEachPiece(position, length, (index, from, to, at) => {
    const bytes = loadPiece(file, index)?.subarray(from, to)
    if (bytes) target.set(bytes, at)
    target.fill(0, at + (bytes?.length ?? 0), at + to - from)
  })
  return length
}

export function writeBytes(file: FileContents, bytes: Uint8Array, position: number): void {
  forEachPiece(position, bytes.length, (index, from, to, at) => {
    const isWhole = to - from === PIECE_BYTES
    const known = isWhole ? file.pieces[index] : loadPiece(file, index)
    const piece = known && known.length >= to ? known : new Uint8Array(PIECE_BYTES)
    if (known && known !== piece) piece.set(known)
    piece.set(bytes.subarray(at, at + to - from), from)
    file.pieces[index] = piece
    file.changed.add(index)
  })
  file.size = Math.max(file.size, position + bytes.length)
}

export function resize(file: FileContents, size: number): void {
  if (size === file.size) return
  if (size < file.size) {
    file.pieces.length = Math.min(file.pieces.length, Math.ceil(size / PIECE_BYTES))
    file.pieces[Math.floor(size / PIECE_BYTES)]?.fill(0, size % PIECE_BYTES)
    file.stored = file.stored?.slice(0, size) ?? null
    file.remade = true
  }
  file.size = size
  if (size === 0) return
  // Has the last piece saved: by its end alone, the store knows how long the file is.
  const lastByte = new Uint8Array(1)
  readBytes(file, lastByte, size - 1)
  writeBytes(file, lastByte, size - 1)
}

/** A piece, as far as the file reaches into it. */
export function pieceBytes(file: FileContents, index: number): Uint8Array<ArrayBuffer> {
  const length = Math.min(PIECE_BYTES, file.size - index * PIECE_BYTES)
  const piece = loadPiece(file, index)
  if (piece?.length === length) return piece
  const bytes = new Uint8Array(length)
  if (piece) bytes.set(piece.subarray(0, length))
  return bytes
}

/** The whole file, without reading into memory what lies in the store. */
export function wholeFile(file: FileContents): Blob {
  const parts: BlobPart[] = []
  const count = pieceCount(file)
  for (let index = 0; index < count;) {
    if (file.pieces[index] || !file.stored) {
      parts.push(pieceBytes(file, index))
      index++
      continue
    }
    // One slice for all in a row: each costs a worker about a millisecond, in which it answers nobody.
    const start = index * PIECE_BYTES
    while (index < count && !file.pieces[index]) index++
    const end = Math.min(index * PIECE_BYTES, file.size)
    const stored = file.stored.slice(start, end)
    parts.push(stored, new Uint8Array(end - start - stored.size))
  }
  return new Blob(parts)
}

function loadPiece(file: FileContents, index: number): Uint8Array<ArrayBuffer> | undefined {
  const start = index * PIECE_BYTES
  if (storeReader && !file.pieces[index] && file.stored && start < file.stored.size) {
    const count = isWorthReadingAhead(file, index) ? PIECES_READ_AT_ONCE : 1
    if (count === 1) file.singleReads++
    const bytes = new Uint8Array(storeReader.readAsArrayBuffer(file.stored.slice(start, start + count * PIECE_BYTES)))
    // A piece in memory may be newer than the store's.
    for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
      file.pieces[index + at / PIECE_BYTES] ??= bytes.slice(at, at + PIECE_BYTES)
    }
  }
  return file.pieces[index]
}

function isWorthReadingAhead(file: FileContents, index: number): boolean {
  const count = pieceCount(file)
  const isInOrder = file.pieces[index - 1] !== undefined
  return count <= PIECES_READ_AT_ONCE || isInOrder || file.singleReads > count * PICKED_SHARE
}

/** Cuts a range of the file where its pieces meet: `from` and `to` lie in the piece, `at` in the range. */
function forEachPiece(
  position: number,
  length: number,
  visit: (index: number, from: number, to: number, at: number) => void,
) {
  for (let at = 0; at < length;) {
    const index = Math.floor((position + at) / PIECE_BYTES)
    const from = (position + at) % PIECE_BYTES
    const to = Math.min(PIECE_BYTES, from + length - at)
    visit(index, from, to, at)
    at += to - from
  }
}
