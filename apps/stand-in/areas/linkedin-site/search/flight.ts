import { html } from '../site.ts'

// A flight is a page's component tree as lines of `<hex id>:<JSON>`, which refer to each other as "$L<id>".

/** Chunks end anywhere, also in the middle of a row. */
const CHUNK_LENGTH = 3000

export const element = (type: string, props: object) => ['$', type, null, props]
export const view = (viewName: string) => ({ viewTrackingSpecs: { viewName } })
export const paragraph = (text: string) => element('p', { textProps: { children: [text] } })

export interface Flight {
  /** Adds a row, and returns the reference to it. */
  row(value: unknown): string
  /** The whole flight, with this root as row 0. */
  finish(root: unknown): string
}

export function createFlight(): Flight {
  const payloads = ['I["client-runtime",[],"default"]', '"$Sreact.fragment"']
  return {
    row: value => `$L${payloads.push(JSON.stringify(value)).toString(16)}`,
    finish: root =>
      [JSON.stringify(root), ...payloads].map((payload, id) => `${id.toString(16)}:${payload}\n`).join(''),
  }
}

/** Streams the flight as LinkedIn does: the first chunk in an array, each later one pushed by a script of its own. */
export function flightPage(title: string, flight: string): Response {
  const [first, ...later] = (flight.match(new RegExp(`.{1,${CHUNK_LENGTH}}`, 'gs')) ?? []).map(chunk =>
    JSON.stringify(chunk).replaceAll('<', '\\u003c'),
  )
  const scripts = [` = [${first}]`, ...later.map(chunk => `.push(${chunk})`)].map(
    code => `<script nonce="stand-in">window.__como_rehydration__${code};</script>`,
  )
  return html(`<html lang="en"><title>${title} | LinkedIn</title><div id="root"></div>${scripts.join('\n')}</html>`)
}
