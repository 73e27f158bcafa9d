import { readFileSync } from 'node:fs'
import type { ShellImage, ShellImages } from '../desktop-shell.ts'

export interface SimulatedImage extends ShellImage {
  /** Where it was read from; null when it was made from pixels. */
  path: string | null
}

const PNG_START = Buffer.from([0x89, 0x50, 0x4e, 0x47])

export function createSimulatedImages(): ShellImages {
  return { fromFile: readImage, fromPixels: ({ width, height }) => describe(width, height, null) }
}

/** The size stands in the first bytes of a PNG; another file, or none, gives an empty image. */
function readImage(path: string): SimulatedImage {
  try {
    const bytes = readFileSync(path)
    if (bytes.subarray(0, 4).equals(PNG_START)) return describe(bytes.readUInt32BE(16), bytes.readUInt32BE(20), path)
  } catch {
    // An icon that is missing is no reason to fail.
  }
  return describe(0, 0, path)
}

const describe = (width: number, height: number, path: string | null): SimulatedImage => ({
  width,
  height,
  isEmpty: width * height === 0,
  path,
})
