import type { Block, InlineNode } from '@zenqo/contracts/documents/blocks.ts'

const INLINE = /(\*\*.+?\*\*|\*.+?\*|`.+?`|\[[^\]]+\]\([^)]+\))/
const LIST_MARK = /^(?:-|\d+\.) /

/** Reads the little markdown that the scripted assistant writes. Blocks are separated by an empty line. */
export const toBlocks = (markdown: string): Block[] =>
  markdown
    .split(/\n{2,}|(?<=:)\n(?=- )/)
    .filter(text => text.trim())
    .map(text => toBlock(text.trim()))

function toBlock(text: string): Block {
  const lines = text.split('\n')
  const [, hashes, heading = ''] = /^(#+) (.*)/.exec(text) ?? []
  if (hashes) return { type: 'heading', level: hashes.length, children: toInline(heading) }
  if (text === '---') return { type: 'rule' }
  if (text.startsWith('> ')) return { type: 'quote', children: toInline(text.slice(2)) }
  if (text.startsWith('```')) return { type: 'code', text: lines.slice(1, -1).join('\n') }
  if (text.startsWith('|')) return toTable(lines)
  if (LIST_MARK.test(text)) return { type: 'list', ordered: !text.startsWith('-'), items: lines.map(toItem) }
  return { type: 'paragraph', children: toInline(text) }
}

function toTable(lines: string[]): Block {
  const [header = [], marks = [], ...rows] = lines.map(line =>
    line
      .split('|')
      .slice(1, -1)
      .map(cell => cell.trim()),
  )
  return {
    type: 'table',
    header: header.map(toInline),
    rows: rows.map(cells => cells.map(toInline)),
    align: marks.map(mark => (mark.endsWith(':') ? 'right' : null)),
  }
}

/** An item that begins with "**Words:**" has those as its lead. */
function toItem(line: string) {
  const [, lead, rest = ''] = /^(?:\*\*(.+?):\*\* )?(.*)/.exec(line.replace(LIST_MARK, '')) ?? []
  return { ...(lead && { lead: toInline(lead) }), children: toInline(rest) }
}

const toInline = (text: string): InlineNode[] => text.split(INLINE).filter(Boolean).map(toNode)

function toNode(text: string): InlineNode {
  if (!INLINE.test(text)) return { type: 'text', text }
  if (text.startsWith('**')) return { type: 'strong', children: toInline(text.slice(2, -2)) }
  if (text.startsWith('*')) return { type: 'em', children: toInline(text.slice(1, -1)) }
  if (text.startsWith('`')) return { type: 'code', text: text.slice(1, -1) }
  const [label = '', href = ''] = text.slice(1, -1).split('](')
  const [, entity, id = ''] = /^(person|company):(.+)/.exec(href) ?? []
  return entity ? { type: 'entity', entity, id, label } : { type: 'link', href, children: toInline(label) }
}
