/*
 * Checks how a stored file's bytes are fetched piece by piece, and how written pieces, stored
 * bytes and zeros make up one file. A stubbed reader logs the size of each read in pieces to a
 * shared array, which `openLargeFile` empties, so the tests assert on read counts as well as
 * bytes.
 */
import { expect, test, vi } from 'vitest'
import {
  type FileContents,
  PIECE_BYTES,
  readBytes,
  resize,
  storedFile,
  wholeFile,
  writeBytes,
} from './file-contents.ts'

/** As a worker has it. It counts the pieces of each read. */
const reads = vi.hoisted(() => {
  // Hoisted above the imports because `file-contents.ts` looks for `FileReaderSync` once, as it
  // loads.
  const reads: number[] = []
  class Reader {
    readAsArrayBuffer({ size }: Blob) {
      reads.push(size / 32_768)
      return new Uint8Array(size).fill(7).buffer
    }
  }
  vi.stubGlobal('FileReaderSync', Reader)
  return reads
})

const PIECES = 320
function openLargeFile() {
  reads.length = 0
  return storedFile(new Blob([new Uint8Array(PIECES * PIECE_BYTES)]))
}

function firstByteOf(file: FileContents, piece: number) {
  const byte = new Uint8Array(1)
  readBytes(file, byte, piece * PIECE_BYTES)
  return byte[0]
}

test('a few rows here and there bring little of a large file, and all of them take few reads', () => {
  const file = openLargeFile()
  for (const piece of [200, 10, 100]) firstByteOf(file, piece)
  expect(reads).toEqual([1, 1, 1])
  // 97 shares no factor with 320, so each piece comes up once, out of order. Past 20 single reads
  // (320 / 16), reads fetch up to 32 pieces.
  for (let i = 0; i < PIECES; i++) expect(firstByteOf(file, (i * 97) % PIECES)).toBe(7)
  expect(reads.length).toBeLessThan(PIECES / 4)
})

test('reading ahead leaves what was written as it is', () => {
  const file = openLargeFile()
  writeBytes(file, Uint8Array.of(9), 5 * PIECE_BYTES)
  expect([0, 1, 2, 3, 4, 5, 6].map(piece => firstByteOf(file, piece))).toEqual([7, 7, 7, 7, 7, 9, 7])
  // The write loads piece 5, piece 0 is read alone, and piece 1 follows a loaded one, so 1 to 32
  // come together.
  expect(reads).toEqual([1, 1, 32])
})

test('a file is put together from what was written, what only the store has, and zeros behind that', async () => {
  const saved = new Uint8Array(3.5 * PIECE_BYTES).fill(7)
  const file = storedFile(new Blob([saved]))
  writeBytes(file, Uint8Array.of(9), PIECE_BYTES)
  resize(file, 6 * PIECE_BYTES)
  const expected = new Uint8Array(6 * PIECE_BYTES)
  expected.set(saved)
  expected[PIECE_BYTES] = 9
  expect(Buffer.from(await wholeFile(file).arrayBuffer()).equals(expected)).toBe(true)
})
