import type { InlineNode } from '@zenqo/contracts/documents/blocks.ts'
import { namesAnotherHost } from '../../navigation/link-label.ts'
import { Link } from '../../navigation/link.tsx'
import { documentHref } from './document-href.ts'
import { DocumentEntityPill } from './entity-pill.tsx'

const NEW_WINDOW = { target: '_blank', rel: 'noopener noreferrer nofollow' }

export const Inline = ({ nodes }: { nodes: readonly InlineNode[] }) =>
  nodes.map((node, index) => <Node key={index} node={node} />)

function textOf(node: InlineNode): string {
  if ('text' in node) return node.text
  return 'children' in node ? node.children.map(textOf).join('') : ''
}

function Node({ node }: { node: InlineNode }) {
  if (node.type === 'entity') return <DocumentEntityPill {...node} />
  if ('text' in node) {
    if (node.type === 'text') return node.text
    return (
      <code className="rounded-xs bg-ink-1/6 px-1 py-0.5 font-[ui-monospace,monospace] text-[0.9em]">{node.text}</code>
    )
  }

  const children = <Inline nodes={node.children} />
  if (node.type !== 'link') {
    return node.type === 'em' ? <em>{children}</em> : <strong className="font-semibold text-ink-1">{children}</strong>
  }
  const href = documentHref(node.href)
  if (!href) return children
  // The host would drop a new window for one of the application's own pages.
  return (
    <Link
      href={href}
      {...(!href.startsWith('/') && NEW_WINDOW)}
      className="text-ink-1 underline decoration-ink-4 underline-offset-4 hover:decoration-ink-1"
    >
      {namesAnotherHost(textOf(node), href) ? href : children}
    </Link>
  )
}
