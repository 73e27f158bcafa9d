import { InputRule, type Node, wrappingInputRule } from '@tiptap/react'
import { belowLine, isPoint, lowerPoint } from './list-lines.ts'
import { beginsList } from './number-lists.ts'

// What the editor's own lists do otherwise here.

/** Any other sign than a dash or a star belongs to the text, as in "+ 5 EUR". */
export const listByDash = (list: Node) =>
  list.extend({
    addInputRules() {
      return [wrappingInputRule({ find: /^\s*[-*]\s$/, type: this.type })]
    },
  })

/** So does any number that neither begins a list nor goes on with one. */
export const listByNumber = (list: Node) =>
  list.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      return rules.map(({ find, handler }) => {
        const begin: typeof handler = found =>
          beginsList(found.state.doc, found.range.from, Number(found.match[1])) ? handler(found) : null
        return new InputRule({ find, handler: begin })
      })
    },
  })

const NUMBERS: Partial<Record<string, string>> = {
  a: 'lower-alpha',
  A: 'upper-alpha',
  i: 'lower-roman',
  I: 'upper-roman',
}

/** Some editors copy letters as a style of the list or of its points. */
function typeOf(list: HTMLElement): string | null {
  const style = list.style.listStyleType || list.querySelector('li')?.style.listStyleType
  return list.getAttribute('type') ?? Object.keys(NUMBERS).find(type => NUMBERS[type] === style) ?? null
}

/** The page's own style for lists hides the letters, which the recipient will see. */
export const showLetters = (list: Node) =>
  list.extend({
    addAttributes() {
      const attributes = this.parent?.() as Record<string, object>
      const renderHTML = ({ type }: { type: string | null }) =>
        type && { type, ...(NUMBERS[type] && { style: `list-style-type: ${NUMBERS[type]}` }) }
      return { ...attributes, type: { ...attributes['type'], parseHTML: typeOf, renderHTML } }
    },
  })

/** Delete above a list would select it without a sign of that, and the next key would replace it. */
export const unselectable = (list: Node) => list.extend({ selectable: false })

/** Within an item, Tab sets words apart as in any other line. At its start it lowers that line alone. */
export const indentAtStart = (item: Node) =>
  item.extend({
    addKeyboardShortcuts() {
      const keys = this.parent?.() ?? {}
      return {
        ...keys,
        Tab(press) {
          const { state, view } = press.editor
          const { $from, empty } = state.selection
          if (empty && $from.parentOffset > 0) return false
          const lower = isPoint($from) && $from.index(-2) > 0 && belowLine($from).firstChild?.type
          if (!empty || !lower || !lower.name.endsWith('List')) return keys['Tab']!(press)
          view.dispatch(lowerPoint(state.tr, $from, lower).scrollIntoView())
          return true
        },
      }
    },
  })
