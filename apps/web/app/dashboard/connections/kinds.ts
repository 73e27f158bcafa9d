/** "assistant" is an outside AI app that has access to the product. */
export const CONNECTION_NAMES = {
  gmail: 'Gmail',
  outlook: 'Outlook',
  linkedin: 'LinkedIn',
  imessage: 'iMessage',
  notion: 'Notion',
  slack: 'Slack',
  granola: 'Granola',
  contacts: 'iOS Contacts',
  whatsapp: 'WhatsApp',
  mcp: 'MCP server',
  assistant: 'AI app',
} as const

export type ConnectionKind = keyof typeof CONNECTION_NAMES
/** The kinds that are connected through a consent step. */
export type ConsentKind = Exclude<ConnectionKind, 'imessage' | 'mcp' | 'assistant'>

/** What can be added, in the order of the list. */
export const ALL_CONNECTIONS: readonly ConnectionKind[] = [
  'gmail',
  'outlook',
  'linkedin',
  'imessage',
  'notion',
  'slack',
  'granola',
  'contacts',
  'whatsapp',
  'mcp',
]

/** These stay on offer after a first account. */
export const MULTI_ACCOUNT: ReadonlySet<ConnectionKind> = new Set(['gmail', 'outlook', 'mcp'])

const APP_KINDS = ['whatsapp', 'notion', 'granola', 'slack'] as const

/** Any app that the page doesn't know by name is an MCP server. */
export const appKind = (kind: string) => APP_KINDS.find(known => known === kind) ?? 'mcp'

export const mailKind = (provider: string) => (provider === 'google' || provider === 'gmail' ? 'gmail' : 'outlook')
