import type { CssNode, List, ListItem } from 'css-tree'
import generate from 'css-tree/generator'
import parse from 'css-tree/parser'
import { decodeEscaped } from 'css-tree/tokenizer'
import walk from 'css-tree/walker'
import type { Scheme } from '../mail-look.ts'

export interface MailStyles {
  css: string
  /** Whether the sheet has styles of its own for the dark scheme. */
  dark: boolean
}

const LOADING_AT_RULES = new Set(['import', 'font-face', 'namespace'])
/** The parser reads the whole sheet again to describe each error that it recovers from. */
const maxParseErrors = (length: number) => Math.min(100, 5_000_000 / length)

const ESCAPE = /\\(?:[\da-f]{1,6}\s?|.)/gis

export const withoutCommentMarkers = (css: string) => css.replace(/<!--|-->/g, '')

/** Whether a `style` attribute runs script in old mail programs, to which a reply may quote it. */
export const callsExpression = (style: string) =>
  /expression\s*\(/i.test(style.replace(ESCAPE, escape => decodeEscaped(escape.slice(1))))

/** The scheme that a `prefers-color-scheme` feature asks for; null for any other node. */
const preferredScheme = (node: CssNode) =>
  node.type === 'Feature' && node.name === 'prefers-color-scheme' && node.value?.type === 'Identifier'
    ? node.value.name
    : null

const isDarkMediaRule = (node: CssNode) =>
  node.type === 'Atrule' &&
  node.name === 'media' &&
  node.prelude !== null &&
  walk.find(node.prelude, part => preferredScheme(part) === 'dark') !== null

/** The parser leaves escapes in names, while a browser decodes them: `@\69mport` is `@import`. */
const hasEscape = (name: string) => name.includes('\\')

const isForbiddenFunction = (node: CssNode) =>
  node.type === 'Function' && (hasEscape(node.name) || node.name.toLowerCase() === 'expression')

function isForbidden(node: CssNode): boolean {
  if (node.type === 'Atrule') return hasEscape(node.name) || LOADING_AT_RULES.has(node.name.toLowerCase())
  return node.type === 'Declaration' && walk.find(node.value, isForbiddenFunction) !== null
}

function secureUrl(url: string): string {
  if (url.startsWith('http://')) return `https://${url.slice('http://'.length)}`
  return url.startsWith('https://') || url.startsWith('data:image/') ? url : ''
}

/** Turns a `prefers-color-scheme` feature into one that is always or never true, whatever the system prefers. */
function forceScheme(node: CssNode, scheme: Scheme): void {
  const wanted = preferredScheme(node)
  if (wanted === null || node.type !== 'Feature') return
  node.name = wanted === scheme ? 'min-width' : 'max-width'
  node.value = { type: 'Dimension', value: wanted === scheme ? '0' : '-1', unit: 'px' }
}

/** Rewrites the tree in place and returns whether it has dark styles. */
function rewrite(sheet: CssNode, scheme: Scheme | undefined): boolean {
  const openDarkRules = new Set<CssNode>()
  let dark = false
  walk(sheet, {
    enter(node: CssNode, item: ListItem<CssNode> | null, list: List<CssNode> | null) {
      if (node.type === 'Declaration' && openDarkRules.size > 0) dark = true
      if (item && list && isForbidden(node)) {
        list.remove(item)
        return walk.skip
      }
      if (node.type === 'Rule' && generate(node.prelude).includes('[data-ogsc]')) dark = true
      if (isDarkMediaRule(node)) openDarkRules.add(node)
      if (node.type === 'Url') node.value = secureUrl(node.value.trim())
      if (scheme) forceScheme(node, scheme)
      return undefined
    },
    leave: (node: CssNode) => void openDarkRules.delete(node),
  })
  return dark
}

/** Makes a mail's style sheet safe to embed. With a scheme, its colour-scheme queries are pinned to that scheme. */
export function mailStyles(css: string, scheme?: Scheme): MailStyles {
  try {
    let errors = 0
    const sheet = parse(withoutCommentMarkers(css), {
      onParseError(error) {
        if (++errors > maxParseErrors(css.length)) throw error
      },
    })
    const dark = rewrite(sheet, scheme)
    // The generator decodes escapes, so a CSS string could spell "</style>" and end the element it is written into.
    return { css: generate(sheet).replaceAll('</', '\\3c /'), dark }
  } catch {
    // A sheet that can't be checked is dropped whole.
    return { css: '', dark: false }
  }
}
