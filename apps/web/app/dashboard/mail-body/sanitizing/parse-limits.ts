import { isNestedTooDeeply } from './css-nesting.ts'

const CHUNK_LENGTH = 512
/** Chromium flattens a tree at 512 levels, but its parser's work keeps growing with every open element. */
const MAX_DEPTH = 500
/** The sanitiser removes attributes one by one, each time searching all of them. */
const MAX_ATTRIBUTES = 200
const NODE_SIZE = 16
/** Even a mail of nothing but `<p>a` stays within this. */
const maxTreeSize = (sourceLength: number) => 8 * sourceLength + 100_000

const TAG = /<[^<>]*>/g
const TAG_START = /<[a-z/]/gi
const LINE_START = /^<(?:br|p|div|tr|li)\b/i

function isTooDeep(node: Node | null | undefined): boolean {
  for (let depth = 0; node; node = node.parentNode) if (++depth > MAX_DEPTH) return true
  return false
}

/** Roughly in characters. The methods come from the prototype, because a form's fields shadow its own. */
function sizeOf(node: Node): number {
  if (!(node instanceof Element)) return NODE_SIZE
  const { getAttributeNames, getAttribute } = Element.prototype
  const names = getAttributeNames.call(node)
  if (names.length > MAX_ATTRIBUTES) return Infinity
  return names.reduce((size, name) => size + name.length + (getAttribute.call(node, name)?.length ?? 0), NODE_SIZE)
}

/** Splits before tags. Text that follows a chunk belongs to it: it adds little to the tree, and each write is costly. */
function* chunksOf(html: string) {
  for (let start = 0; start < html.length;) {
    TAG_START.lastIndex = start + CHUNK_LENGTH
    const end = TAG_START.exec(html)?.index ?? html.length
    yield { chunk: html.slice(start, end), end }
    start = end
  }
}

/** Parses chunk by chunk into an inert document, and stops as soon as the tree gets out of proportion. */
function exceedsLimits(html: string): boolean {
  const doc = document.implementation.createHTMLDocument()
  // Bound first, because `<img name="write">` would shadow it.
  const write = doc.write.bind(doc)
  const findAll = doc.querySelectorAll.bind(doc)
  doc.open()
  const observer = new MutationObserver(() => {})
  observer.observe(doc, { attributes: true, childList: true, subtree: true })
  // The observer doesn't see into templates. Browsers read `noframes` as they read `style`, but don't parse its text.
  const source = html.replace(/<(\/?)template/gi, '<$1object').replace(/<(\/?)style/gi, '<$1noframes')
  try {
    let size = 0
    for (const { chunk, end } of chunksOf(source)) {
      write(chunk)
      const records = observer.takeRecords()
      if (isTooDeep(records.at(-1)?.target)) return true
      for (const { type, target, addedNodes } of records) {
        // A repeated `body` tag adds its attributes to the first.
        for (const node of type === 'attributes' ? [target] : addedNodes) size += sizeOf(node)
        if (size > maxTreeSize(end)) return true
      }
    }
    return [...findAll('noframes')].some(sheet => isNestedTooDeeply(sheet.textContent))
  } finally {
    observer.disconnect()
  }
}

const textOnly = (html: string) =>
  html
    .split(/(?=<)/)
    .map(piece => (LINE_START.test(piece) ? '<br>' : '') + piece.replace(TAG, '').replace('<', '&lt;'))
    .join('')

/** A mail is parsed several times in a row. */
let last = { html: '', result: '' }

/**
 * Returns the HTML, or only its text if parsing it would freeze the page. The parser is quadratic on endless nesting,
 * and on unclosed formatting tags, which it reopens in every paragraph: 6 KB of those make 150,000 elements.
 */
export function withinParseLimits(html: string): string {
  if (html.length <= CHUNK_LENGTH) return html
  if (html !== last.html) last = { html, result: exceedsLimits(html) ? textOnly(html) : html }
  return last.result
}
