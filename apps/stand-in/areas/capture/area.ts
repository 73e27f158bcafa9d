import { FleetPollRequest, type FleetPollResponse } from '@zenqo/contracts/devices/fleet.ts'
import { uuid } from '@zenqo/contracts/fields.ts'
import { CompanyEnrichmentNextRequest } from '@zenqo/contracts/linkedin/company-enrichment.ts'
import { BulkExportRequest } from '@zenqo/contracts/linkedin/contact-export.ts'
import { EnrichBatchRequest } from '@zenqo/contracts/linkedin/first-pass.ts'
import { IdentityReadRequest } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { EnrichmentNextRequest } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import { CaptureArmRequest, CaptureDisarmRequest } from '@zenqo/contracts/onboarding/capture.ts'
import type { Transaction } from '@electric-sql/pglite'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { defineArea } from '../area.ts'
import { linkedInAccess } from './access.ts'
import { arm, disarm } from './arming.ts'
import { claimCompany, saveCompany } from './companies.ts'
import { describeDueWork, hasOwnProfile } from './due-work.ts'
import { answerBatch, firstPass, joinPass, progressOf } from './first-pass.ts'
import { claimJob, keepDevice, queueEnrichContact, storeResult } from './fleet.ts'
import { answerIdentityRead } from './identity-reads.ts'
import { importContacts } from './import-contacts.ts'

/** The server's side of LinkedIn capture: what the devices may do, what they owe, and what they bring. */
export default defineArea(context => {
  const { owner, database, device, record } = context
  const isAllowed = () => record(linkedInAccess).get()

  /** A device's request, answered in one transaction. */
  const exchange = <Body>(
    schema: z.ZodType<Body>,
    answer: (transaction: Transaction, body: Body, deviceId: string) => Promise<unknown>,
  ) =>
    device(async ({ request, deviceId }) => {
      const body = await readBody(request, schema)
      return Response.json(await database.write(transaction => answer(transaction, body, deviceId)))
    })

  return {
    'GET /api/extension/v1/linkedin-access': device(() => Response.json({ allowed: isAllowed() })),
    'POST /api/extension/v1/fleet/poll': exchange(
      FleetPollRequest,
      async (transaction, { device, result, claim }): Promise<FleetPollResponse> => {
        await keepDevice(transaction, owner, device)
        const accepted = !result || (await storeResult(transaction, device.id, result))
        if (!isAllowed()) return { accepted, linkedinAccessAllowed: false, next: null }
        const next = claim ? await claimJob(transaction, owner, device) : null
        return { accepted, linkedinAccessAllowed: true, next, sync: await describeDueWork(context, transaction) }
      },
    ),
    'POST /api/extension/v1/contacts/bulk': exchange(
      BulkExportRequest,
      async (transaction, { contacts, initialEnrichment }) => {
        const { counts, dueUrns } = await importContacts(transaction, owner, contacts)
        if (contacts.some(({ isSelf }) => isSelf)) record(hasOwnProfile).set(true)
        const initialEnrichmentActive = initialEnrichment && joinPass(context, initialEnrichment, dueUrns)
        return { ...counts, initialEnrichmentActive }
      },
    ),
    'POST /api/extension/v1/linkedin/enrich/batch': exchange(EnrichBatchRequest, (transaction, body) =>
      answerBatch(context, transaction, body, isAllowed()),
    ),
    'POST /api/extension/v1/linkedin/enrich/identity': exchange(IdentityReadRequest, (transaction, body) =>
      answerIdentityRead(context, transaction, body, isAllowed()),
    ),
    'POST /api/extension/v1/linkedin/enrich-company/next': exchange(
      CompanyEnrichmentNextRequest,
      async (transaction, { result, hashValue }, deviceId) => {
        if (result) await saveCompany(transaction, deviceId, result)
        return { next: isAllowed() ? await claimCompany(transaction, deviceId, hashValue) : null }
      },
    ),
    // Every device of this server takes its profiles by the identity route.
    'POST /api/extension/v1/linkedin/enrich': exchange(EnrichmentNextRequest, async () => ({ next: null })),
    'POST /api/capture/arm': exchange(CaptureArmRequest, (transaction, { claimSeq }, deviceId) =>
      arm(transaction, deviceId, claimSeq),
    ),
    'POST /api/capture/disarm': exchange(CaptureDisarmRequest, (transaction, { claimSeq }, deviceId) =>
      disarm(transaction, deviceId, claimSeq),
    ),

    'POST /stand-in/fleet-jobs': async ({ request }) => {
      const { contactId } = await readBody(request, z.object({ contactId: uuid }))
      return Response.json(await database.write(transaction => queueEnrichContact(transaction, owner, contactId)))
    },
    'GET /stand-in/capture': () =>
      database.write(async transaction => {
        const { rows: devices } = await transaction.query(
          `SELECT id, linkedin_session_ready AS "isReady",
             EXISTS (SELECT FROM capture_arm_receipts WHERE fleet_device_id = d.id AND voided_at IS NULL) AS "isArmed"
           FROM fleet_devices d`,
        )
        const { rows: jobs } = await transaction.query(
          `SELECT id, status, result_summary AS summary, error_code AS "errorCode" FROM fleet_jobs ORDER BY created_at`,
        )
        const pass = record(firstPass).get()
        const { due } = await describeDueWork(context, transaction)
        return Response.json({ devices, jobs, due, pass: pass && progressOf(pass) })
      }),
  }
})
