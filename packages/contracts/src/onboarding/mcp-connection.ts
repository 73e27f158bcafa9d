export type McpConnectionRequest =
  /** Registers a server. */
  | { serverUrl: string }
  /** Authorises a connection that exists. */
  | { connectionId: string }
