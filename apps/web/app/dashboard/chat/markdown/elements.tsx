import { isPersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { createContext, use, type ReactNode } from 'react'
import type { Components } from 'react-markdown'
import type { ReferenceMatch } from '../../chat-session/reference-matching.ts'
import { namesAnotherHost } from '../../navigation/link-label.ts'
import { CompanyChip } from '../chips/company-chip.tsx'
import { ObjectChip } from '../chips/object-chip.tsx'
import { PersonChip } from '../chips/person-chip.tsx'
import type { ReferenceCallbacks } from '../message/callbacks.ts'
import { safeChatHref } from './chat-links.ts'
import { CodeBlock } from './code-block.tsx'
import { ExternalLink } from './external-link.tsx'

interface Answer extends ReferenceCallbacks {
  streaming: boolean
  matches: readonly ReferenceMatch[]
}

/** Passed by context, so that the element types stay the same and nothing remounts when an answer ends. */
export const AnswerContext = createContext<Answer>({ streaming: false, matches: [] })

function ReferenceChip({ index }: { index: string }) {
  const { matches, onOpenPerson, onOpenCompany, onOpenObject, renderPersonChip } = use(AnswerContext)
  const reference = matches[Number(index)]?.reference
  if (!reference) return null
  if (reference.kind === 'company') return <CompanyChip company={reference} onOpen={onOpenCompany} />
  if (!isPersonReference(reference)) return <ObjectChip reference={reference} onOpen={onOpenObject} />
  return renderPersonChip?.(reference) ?? <PersonChip person={reference} onOpen={onOpenPerson} />
}

/** A node of the rendered markdown. */
interface TextNode {
  value?: string
  children?: readonly object[]
}
const textOf = ({ value = '', children = [] }: TextNode): string => value + children.map(textOf).join('')

interface AnswerLinkProps {
  href?: string | undefined
  children?: ReactNode
  node?: TextNode | undefined
}

function AnswerLink({ href, children, node = {}, ...attributes }: AnswerLinkProps) {
  const { streaming } = use(AnswerContext)
  // A footnote's return arrow means nothing without its link.
  if ('data-footnote-backref' in attributes) return null
  const address = streaming ? null : safeChatHref(href)
  return (
    <ExternalLink href={address}>
      {address && namesAnotherHost(textOf(node), address) ? address : children}
    </ExternalLink>
  )
}

export const ELEMENTS: Components & { 'chat-ref': typeof ReferenceChip } = {
  'chat-ref': ReferenceChip,
  a: AnswerLink,
  // Loading an image would tell its server that the answer was read.
  img: ({ alt }) => alt,
  // Headings rank below those of the page. The footnotes' heading comes with a class that hides it.
  h1: ({ children }) => <h3 className="text-[1.2em]">{children}</h3>,
  h2: ({ children, className }) => <h3 className={className ?? 'text-[1.12em]'}>{children}</h3>,
  h3: ({ children }) => <h4 className="text-[1.05em]">{children}</h4>,
  h4: ({ children }) => <h5>{children}</h5>,
  h5: ({ children }) => <h6>{children}</h6>,
  pre: CodeBlock,
  table: ({ children }) => (
    <div className="overflow-x-auto rounded-lg border border-hairline-strong">
      <table>{children}</table>
    </div>
  ),
}
