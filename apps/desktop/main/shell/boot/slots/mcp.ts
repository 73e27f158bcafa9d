import type { ServerTransport } from '../../../server/transport.ts'
import type { StoredCredential } from '../../credential/stored-credential.ts'

// Where the relay for assistants on this computer goes. Without it nothing listens, and the shim says so.

interface RelayFiles {
  socketPath: string
  tokenPath: string
}

export interface McpLocalSocketServer {
  notifyToolsChanged(): void
  close(): Promise<void>
}

export const startMcpLocalSocketServer: (
  options: RelayFiles & {
    transport: ServerTransport
    /** Read again for each request. */
    readCredential(): StoredCredential | null
    userAgent: string
  },
) => Promise<McpLocalSocketServer> = async () => ({ notifyToolsChanged() {}, close: async () => {} })

/** Resolves when standard input has ended. */
export const runMcpStdioShim: (files: RelayFiles) => Promise<void> = async () => {
  throw new Error('this version has no relay')
}
