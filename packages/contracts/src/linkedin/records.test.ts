/*
 * Runs values through the schemas for uploads, first passes and profile reads, and checks only
 * whether each is accepted. The fixtures below are valid or nearly so, and a row changes little in
 * them, so a refusal points to the changed part.
 */
import { expect, test } from 'vitest'
import { BulkExportRequest } from './contact-export.ts'
import { EnrichBatchRequest, InitialEnrichmentCoverage } from './first-pass.ts'
import { address, IdentityReadRequest, LinkedInReadReceipt } from './identity-reads.ts'

const id = '7d1f0d6e-0000-4000-8000-000000000001'
const urn = 'urn:li:fsd_profile:ACoAAB'
/**
 * Passes as it stands. The rows replace one key or add an unknown one, which the strict schema
 * refuses.
 */
const receipt = {
  classification: 'available',
  httpStatus: 200,
  finalUrl: 'https://www.linkedin.com/in/mara',
  redirectCount: 0,
  contentType: 'json',
  providerCode: null,
  matchedUrn: true,
  returnedUrn: urn,
  publicIdentifier: 'mara',
  bodyFingerprint: 'a'.repeat(64),
  challengeMarker: null,
}
/**
 * Exactly at the goal: 80% of 10 is 8. Turning `goalReached` to false must fail, because the flag
 * has to agree with the counts in both directions.
 */
const coverage = { total: 10, rich: 8, sealed: true, targetPercent: 80, goalReached: true }
const membership = { operation: 'membership', sweepId: id, sourceProfileUrn: urn }
/**
 * Lacks `submissions`, which the rows supply: one entry passes, an empty array does not.
 */
const apply = { operation: 'apply', capability: 'urn-reader-receipts-v1', sourceProfileUrn: urn, requestId: id }

test.each([
  [LinkedInReadReceipt, receipt, true],
  [LinkedInReadReceipt, { ...receipt, finalUrl: null }, true],
  [LinkedInReadReceipt, { ...receipt, finalUrl: 'https://www.linkedin.com/in/mara?x=1' }, false],
  [LinkedInReadReceipt, { ...receipt, finalUrl: 'http://www.linkedin.com/in/mara' }, false],
  [LinkedInReadReceipt, { ...receipt, finalUrl: 'https://linkedin.com.example/in/mara' }, false],
  [LinkedInReadReceipt, { ...receipt, finalUrl: 'https://linkedin.com:444/in/mara' }, false],
  [LinkedInReadReceipt, { ...receipt, more: 1 }, false],
  [address, 'zoë-李', true],
  [address, 'a/b', false],
  [address, 'a\nb', false],
  [address, '\ud83c', false],
  [IdentityReadRequest, { ...apply, submissions: [{ id, receipt }] }, true],
  [IdentityReadRequest, { ...apply, submissions: [] }, false],
  [InitialEnrichmentCoverage, coverage, true],
  [InitialEnrichmentCoverage, { ...coverage, goalReached: false }, false],
  [InitialEnrichmentCoverage, { ...coverage, rich: 11 }, false],
  [InitialEnrichmentCoverage, { ...coverage, total: 0, rich: 0 }, false],
  [EnrichBatchRequest, { ...membership, members: [{ profileUrn: urn, publicIdentifier: null }] }, true],
  [EnrichBatchRequest, { ...membership, members: [{ profileUrn: null, publicIdentifier: null }] }, false],
  [BulkExportRequest, { contacts: Array.from({ length: 500 }, () => ({ name: 'Mara' })) }, true],
  [BulkExportRequest, { contacts: [] }, false],
])('%#: what crosses to the server keeps its form', (schema, value, passes) => {
  expect(schema.safeParse(value).success).toBe(passes)
})
