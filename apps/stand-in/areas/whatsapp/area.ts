import {
  CLAIM_PATH,
  ClaimRequest,
  CONNECTION_REVOKED_CODE,
  EVENTS_PATH,
  MAX_BATCH_BYTES,
  OWNED_BY_OTHER_DEVICE_CODE,
  STATUS_PATH,
  StatusRequest,
  StatusResponse,
  WhatsAppBatch,
} from '@zenqo/contracts/whatsapp/device-api.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { defineRecord, defineRecords } from '../../records/records.ts'
import { defineArea } from '../area.ts'
import { claimConnection, readConnection, saveReport, verdictFor, type Verdict } from './connection.ts'

/** No table holds WhatsApp messages, so the batches are kept as they came, by pairing and seq. */
const journal = defineRecords<WhatsAppBatch>('whatsapp.journal')
/** By pairing. */
const highestSeq = defineRecords<number>('whatsapp.highest-seq')
/** Overrides the real verdict until it is set to null or a pairing is claimed. */
const forcedVerdict = defineRecord<Verdict | null>('whatsapp.forced-verdict', null)

export default defineArea(({ device, database, records, record }) => ({
  [`POST ${CLAIM_PATH}`]: device(async ({ request, account, deviceId }) => {
    const { pairingId } = await readBody(request, ClaimRequest)
    const pairing = { pairingId, deviceId, linkedAt: null }
    const connectionId = await database.write(transaction => claimConnection(transaction, account, pairing))
    record(forcedVerdict).set(null)
    return Response.json({ ok: true, connectionId })
  }),

  [`POST ${STATUS_PATH}`]: device(async ({ request, account, deviceId }) => {
    const report = await readBody(request, StatusRequest)
    const connection = await database.write(async transaction => {
      const stored = await readConnection(transaction, account.workspaceId)
      const verdict = record(forcedVerdict).get() ?? verdictFor(stored, report.pairingId, deviceId)
      // A forced `active` can meet a missing or revoked row, so the row is checked as well. A
      // report therefore can't bring a revoked connection back; that takes a claim.
      if (stored && stored.status !== 'revoked' && verdict === 'active') await saveReport(transaction, stored, report)
      return verdict
    })
    return Response.json({ ok: true, connection })
  }),

  [`POST ${EVENTS_PATH}`]: device(async ({ request, account, deviceId }) => {
    const batch = await readBody(request, WhatsAppBatch)
    // Counts the UTF-8 bytes of the parsed batch written out again, which can differ from the size
    // of the body as sent.
    if (Buffer.byteLength(JSON.stringify(batch)) > MAX_BATCH_BYTES)
      throw new HttpError(413, { error: 'batch_too_large' })
    const stored = await database.read(reader => readConnection(reader, account.workspaceId))
    const verdict = record(forcedVerdict).get() ?? verdictFor(stored, batch.pairingId, deviceId)
    if (verdict !== 'active') {
      // `absent` and `revoked` share one code here, whereas the status route tells them apart.
      const code = verdict === 'other_device' ? OWNED_BY_OTHER_DEVICE_CODE : CONNECTION_REVOKED_CODE
      throw new HttpError(409, { ok: false, code })
    }
    const key = `${batch.pairingId}:${batch.seq}`
    // The first copy of a batch stays. A repeat with the same pairing and seq changes nothing in
    // the journal and is still acknowledged, so a device can send again after a lost answer.
    if (!records(journal).has(key)) records(journal).set(key, batch)
    // The acknowledged number never falls: if 5 is on record and batch 3 arrives, the batch is
    // stored but the answer is still 5.
    const ackSeq = Math.max(batch.seq, records(highestSeq).get(batch.pairingId) ?? 0)
    records(highestSeq).set(batch.pairingId, ackSeq)
    return Response.json({ ok: true, ackSeq })
  }),

  'GET /stand-in/whatsapp/journal': () => Response.json(records(journal).values()),
  'PUT /stand-in/whatsapp/verdict': async ({ request }) => {
    record(forcedVerdict).set(await readBody(request, StatusResponse.shape.connection.nullable()))
    return noContent()
  },
}))
