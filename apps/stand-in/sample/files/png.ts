import { crc32, deflateSync } from 'node:zlib'

function chunk(type: string, data: Buffer): Buffer {
  const framed = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)])
  framed.writeUInt32BE(data.length)
  framed.writeUInt32BE(crc32(framed.subarray(4, -4)), framed.length - 4)
  return framed
}

/** A sunrise over water, as an 8-bit RGB image. `sunAt` is the sun's place from left (0) to right (1). */
export function drawPng(width: number, height: number, sunAt: number): Buffer {
  const horizon = height * 0.62
  function colorAt(x: number, y: number): number[] {
    const fromSun = x - width * sunAt
    if (y < horizon) {
      const dawn = y / horizon
      const isSun = Math.hypot(fromSun, y - horizon * 0.85) < height / 8
      return isSun ? [255, 238, 196] : [52 + 196 * dawn, 84 + 92 * dawn, 140 - 14 * dawn]
    }
    const depth = (y - horizon) / (height - horizon)
    const isGlint = y % 12 < 3 && Math.abs(fromSun) < (height / 6) * (1 - depth) + (y % 36)
    return isGlint ? [240, 200, 150] : [44 - 26 * depth, 88 - 44 * depth, 116 - 46 * depth]
  }

  // Each line starts with its filter type, 0.
  const stride = 1 + 3 * width
  const pixels = Buffer.alloc(stride * height)
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) pixels.set(colorAt(x, y), y * stride + 1 + 3 * x)
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0])
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
