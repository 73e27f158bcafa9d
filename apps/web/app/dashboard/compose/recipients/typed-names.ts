import { plainName } from '../use-recipient-suggestions.ts'

/** The name in which the caret stands, or which ends before it. Others beside it may name nobody yet. */
export function nameAt(text: string, caret: number) {
  const pieces = [...text.matchAll(/[^\s,;][^;]*/g)]
  const { 0: piece, index } = pieces.findLast(({ index: start }) => start <= caret) ?? pieces[0] ?? { 0: '', index: 0 }
  const after = text.slice(index + piece.length).replace(/^[\s;]+/, '')
  return { before: text.slice(0, index), name: piece.trimEnd(), after }
}

/** "van der Velde", which a first name can follow, as in "Gallagher, Beatrice". */
export const SURNAME_ALONE = /^(?:al|da|de|del|della|den|der|di|dos|du|el|la|le|ten|ter|van|vom|von|zu)\s[^,]*$/i

/** Ends "Simon Barlow" before "orders@cake.example", but not before "simon@cake.example". */
export const withoutOthersNames = (text: string) =>
  text.replace(/([^\s,;<>@][^,;<>@]*)\s+(\S+@\S*)/g, (typed, name: string, address: string) => {
    const parts = address.toLowerCase().split(/[^\p{L}]+/u)
    // "Müller" is "muller" or "mueller".
    const isOwn = [name, name.normalize('NFD').replace(/(?<=[aou])\u0308/gi, 'e')].some(spelling => {
      const words = plainName(spelling).split(' ')
      // Between them stand words such as "de", which many names and domains have.
      const own = words.filter((word, at) => at === 0 || at === words.length - 1 || word.length > 3)
      return own.some(word => parts.some(part => part === word || (word.length > 2 && part.includes(word))))
    })
    return isOwn ? typed : `${name}; ${address}`
  })
