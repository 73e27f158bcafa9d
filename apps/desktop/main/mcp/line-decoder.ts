import { MCP_ABUSE_BOUNDS } from '@zenqo/contracts/mcp/protocol.ts'

const LINE_FEED = 0x0a
const BYTE_ORDER_MARK = Buffer.from('\uFEFF')
const { maximumRequestBytes } = MCP_ABUSE_BOUNDS.transport

export interface DecodedLines {
  frames: string[]
  /** A line was too long or not UTF-8. */
  overflow: boolean
}

const startLine = () => ({
  decoder: new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }),
  text: '',
  bytes: 0,
  isBad: false,
})

/**
 * Splits a byte stream into lines of bounded size. By default a bad line fails the decoder for good, together with
 * the other lines of its chunk. With `skipsBadLines` only that line is lost.
 */
export class McpStdioLineDecoder {
  readonly #skipsBadLines: boolean
  #line = startLine()
  #isAtStart = true
  #hasFailed = false

  constructor({ skipsBadLines = false } = {}) {
    this.#skipsBadLines = skipsBadLines
  }

  push(chunk: Uint8Array): DecodedLines {
    const result: DecodedLines = { frames: [], overflow: false }
    for (let start = 0; start < chunk.length && !this.#hasFailed;) {
      const lineFeed = chunk.indexOf(LINE_FEED, start)
      const end = lineFeed === -1 ? chunk.length : lineFeed
      if (!this.#line.isBad && !this.#append(chunk.subarray(start, end), lineFeed !== -1)) {
        this.#line.isBad = result.overflow = true
        this.#hasFailed = !this.#skipsBadLines
      }
      if (lineFeed !== -1) {
        const frame = this.#line.text.replace(/\r$/, '')
        if (frame && !this.#line.isBad) result.frames.push(frame)
        this.#line = startLine()
        this.#isAtStart = false
      }
      start = end + 1
    }
    return this.#hasFailed ? { frames: [], overflow: true } : result
  }

  /** What follows the last line feed counts as a line. */
  end(): DecodedLines {
    return this.push(Uint8Array.of(LINE_FEED))
  }

  /** Returns whether the line is still valid. */
  #append(bytes: Uint8Array, isLineEnd: boolean): boolean {
    const line = this.#line
    try {
      line.text += line.decoder.decode(bytes, { stream: !isLineEnd })
    } catch {
      return false
    }
    line.bytes += bytes.length
    if (this.#isAtStart && line.text) {
      this.#isAtStart = false
      if (line.text.startsWith('\uFEFF')) {
        line.text = line.text.slice(1)
        line.bytes -= BYTE_ORDER_MARK.length
      }
    }
    return line.bytes - (line.text.endsWith('\r') ? 1 : 0) <= maximumRequestBytes
  }
}
