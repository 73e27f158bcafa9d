import { asRecord, isRecord, type JsonRecord, member } from './json-values.ts'
import { extractLogoUrl } from './photos.ts'

/** The company in a raw answer, which holds it under `data` or is the company itself. */
export function companyOf(raw: unknown): JsonRecord {
  const data = member(raw, 'data')
  return isRecord(data) ? data : asRecord(raw)
}

export const extractCompanyLogoUrl = (raw: unknown) => extractLogoUrl(companyOf(raw))
