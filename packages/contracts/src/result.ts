/** Returned by a boundary instead of throwing. */
export type Result<Data, Failure> = { ok: true; data: Data } | { ok: false; error: Failure }

export function ok(): { ok: true; data: undefined }
export function ok<Data>(data: Data): { ok: true; data: Data }
export function ok(data?: unknown) {
  return { ok: true, data }
}

export function err<Failure>(error: Failure): { ok: false; error: Failure } {
  return { ok: false, error }
}
