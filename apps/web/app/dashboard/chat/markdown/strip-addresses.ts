import { trimmed } from './chat-links.ts'

/** Marks where an address stood, so that only those places are tidied. */
const GAP = '\uFFFC'

const FENCED_CODE = /^[ \t>]*(?<fence>`{3,}|~{3,})[^]*?(?:^[ \t>]*\k<fence>|(?![^]))/
const INLINE_CODE = /(?<ticks>`+)[^\n]*?\k<ticks>/
const MARKDOWN_LINK = /!?\[(?<label>[^[\]]*)\]\((?<target>https?:\/\/(?:[^\s()]|\([^\s()]*\))+)(?:\s+"[^"]*")?\)/
const BARE_ADDRESS = /(?<address>https?:\/\/[^\s<>"`]+)/
const TOKEN = new RegExp(
  [FENCED_CODE, INLINE_CODE, MARKDOWN_LINK, BARE_ADDRESS].map(each => each.source).join('|'),
  'gim',
)

const EMPTIED_BRACKETS = /\( *\uFFFC[ ,;\uFFFC]*\)|<\uFFFC>/g
const EMPTIED_LINE = /^[ \t]*(?:[-*+] +)?\uFFFC[ \t\uFFFC]*(?:\n|$)/gm
const GAP_AT_START = /(?<=^[ \t]*|[([])\uFFFC[ \t\uFFFC]*/gm
const GAP_AT_END = /[ \t]*\uFFFC[ \t\uFFFC]*(?=[.,;:!?)\]]|$)/gm
const GAP_BETWEEN_WORDS = /[ \t]*\uFFFC[ \t\uFFFC]*/g

/** Removes every web address from markdown, and keeps the labels of links. Code and indentation stay as they are. */
export function stripAddresses(text: string): string {
  const marked = text.replaceAll(TOKEN, (token, ...rest) => {
    const { label, target, address }: Record<string, string | undefined> = rest.at(-1)
    if (address) return GAP + address.slice(trimmed(address).length)
    if (target) return label && label !== target ? label : GAP
    return token
  })
  return marked
    .replaceAll(EMPTIED_BRACKETS, GAP)
    .replaceAll(EMPTIED_LINE, '')
    .replaceAll(GAP_AT_START, '')
    .replaceAll(GAP_AT_END, '')
    .replaceAll(GAP_BETWEEN_WORDS, ' ')
    .replace(/^\n+/, '')
    .trimEnd()
}
