export interface AccountExportRequest {
  /** Chosen by the page for this export. */
  requestId: string
  userId: string
  workspaceId: string
  bearer: string
}

export type AccountExportResult =
  | { kind: 'saved'; filename: string; totalRecords: number }
  | { kind: 'cancelled' }
  | { kind: 'failed'; message: string }
