export interface SaveFileRequest {
  /** Suggested to the user. The host drops any directories from it. */
  name: string
  bytes: Uint8Array
}

export type SaveFileResult = 'saved' | 'cancelled' | 'failed'
