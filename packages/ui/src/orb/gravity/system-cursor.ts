import type { Point } from './pull.ts'

const HIDE_CLASS = 'thinking-orb-gravity-hide'

interface SystemCursor {
  /** Hides the pointer where it has its plain form; links, fields and the like keep theirs. Whether it is hidden. */
  claim(at: Point): boolean
  show(): void
  /** Shows the pointer and takes the page's rule away. */
  remove(): void
}

/** The pointer that the system draws. */
export function createSystemCursor(): SystemCursor {
  const natural = new WeakMap<Element, string>()
  let rule: HTMLStyleElement | null = null

  const naturalCursor = (element: Element) => {
    const known = natural.get(element)
    if (known) return known
    const { classList } = document.documentElement
    const isHidden = classList.contains(HIDE_CLASS)
    classList.remove(HIDE_CLASS)
    const { cursor } = getComputedStyle(element)
    classList.toggle(HIDE_CLASS, isHidden)
    natural.set(element, cursor)
    return cursor
  }

  return {
    claim({ x, y }) {
      const element = document.elementFromPoint(x, y)
      if (!element) return false
      if (!['auto', 'default'].includes(naturalCursor(element))) {
        show()
        return false
      }
      if (!rule) {
        rule = document.createElement('style')
        rule.textContent = `.${HIDE_CLASS}, .${HIDE_CLASS} * { cursor: none !important }`
        document.head.append(rule)
      }
      document.documentElement.classList.add(HIDE_CLASS)
      return true
    },
    show,
    remove() {
      show()
      rule?.remove()
      rule = null
    },
  }
}

const show = () => document.documentElement.classList.remove(HIDE_CLASS)
