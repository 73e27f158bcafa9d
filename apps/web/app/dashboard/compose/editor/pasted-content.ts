import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { bodyFrom, htmlToLines } from '../../mail-body/html-text.ts'
import { inlineMarks } from '../../mail-body/inline-marks.ts'
import { textNodes } from '../../mail-body/text-nodes.ts'
import { editableHtml, LINE_ENDS, textToLines } from './mail-lines.ts'
import { emptyLines, markWords, raiseDigits, removeHidden, thinMedium } from './pasted-styles.ts'

/** What a word processor adds to a text that somebody has commented. */
const COMMENTS = '.MsoCommentReference, [style*="mso-element:comment-list"]'
const SENDABLE_IMAGE = /^(?:https?|data|cid):/i
const SENDABLE_LINK = /^(?:https?|mailto|tel):/i
/** A person's name in a note leads to their page in this application. */
const isSendable = (href: string) => SENDABLE_LINK.test(href) && !href.startsWith(`${location.origin}/dashboard/`)

/**
 * An address that is written out, and none that a program has shortened. It is pasted as text: a link would still lead to
 * the former address once the user has corrected it, and the recipient's program makes a link of what it reads.
 */
const ADDRESS = /^(?:https?:\/\/|www\.|[^\s/@]+@)(?!.*(?:…|\.{3}))\S*$/i

/**
 * Words from within a line. HTML would drop the space at their ends, which a selection by mouse mostly includes. Word
 * processors copy a whole document around them.
 */
function wordsHtml(html: string): string {
  const words = html.replace(/^[^]*<!--StartFragment-->|\s*\n\s*$/g, '')
  return `<p style="white-space:pre-wrap">${words.replaceAll(/\s*\n\s*/g, ' ')}</p>`
}

/** Some plain text is copied with its line ends, which its style keeps. */
function hasLines(body: HTMLElement): boolean {
  if (body.querySelector(`br, ${LINE_ENDS}`)) return true
  const styleOf = ({ parentElement }: Text) => parentElement?.closest<HTMLElement>('[style*="white-space"]')?.style
  return [...textNodes(body)].some(
    text => text.data.includes('\n') && /^(?:pre|break)/.test(styleOf(text)?.whiteSpace ?? ''),
  )
}

/** Images of this computer and links within a page would be broken for the recipient, so they are gone here too. */
export function pastedHtml(html: string): string {
  const body = bodyFrom(html)
  for (const image of body.querySelectorAll('img')) {
    // The picture of an emoji would be as large as its file.
    if (/^\p{Extended_Pictographic}/u.test(image.alt)) image.replaceWith(image.alt)
    else if (!SENDABLE_IMAGE.test(image.getAttribute('src') ?? '')) image.remove()
  }
  for (const link of body.querySelectorAll('a')) {
    const isWrittenOut = ADDRESS.test(link.textContent.trim())
    if (isWrittenOut || !isSendable(link.getAttribute('href') ?? '')) link.removeAttribute('href')
  }
  removeHidden(body)
  for (const comment of body.querySelectorAll(COMMENTS)) comment.remove()
  // What comes from an editor like this one.
  const isSlice = body.querySelector('[data-pm-slice]') !== null
  emptyLines(body)
  inlineMarks(body)
  thinMedium(body)
  markWords(body)
  raiseDigits(body)
  // The browser adds that one to a copied line.
  body.querySelector('.Apple-interchange-newline')?.remove()
  if (!isSlice && !hasLines(body)) return wordsHtml(body.innerHTML)
  // In a text from such an editor, every break stands for a line, and none may be removed.
  const editable = isSlice && !body.querySelector('table') ? body.innerHTML : editableHtml(body.innerHTML)
  // The editor would drop a break at the end of a pasted block, unless something follows.
  return editable.replaceAll(/<br>(?=<\/|$)/g, '$&<!---->')
}

/** For a channel without formats, where a link would lose its address. */
export function pastedPlain(html: string): string {
  const body = bodyFrom(html)
  removeHidden(body)
  for (const link of body.querySelectorAll('a')) {
    const href = link.getAttribute('href') ?? ''
    if (isSendable(href) && !link.textContent.includes(href)) link.append(` (${href})`)
  }
  return textToLines(htmlToLines(body.innerHTML).join('\n').trim())
}

/** Plain text as paragraphs. The editor's own way would drop the blank lines. */
export function pastedLines(text: string, $context: ResolvedPos): Slice {
  const { schema } = $context.doc.type
  const marks = $context.marks()
  const lines = text.split(/\r\n?|\n/)
  // A spreadsheet ends its cells like lines.
  if (lines.length === 2 && !lines[1]) lines.pop()
  const paragraphs = lines.map(line => schema.node('paragraph', null, line ? [schema.text(line, marks)] : []))
  return new Slice(Fragment.from(paragraphs), 1, 1)
}
