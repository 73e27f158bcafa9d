/*
 * Turns reads of profiles, conversation pages and message pages into job outcomes. The two
 * messaging reads share one path: build a URL from the pins and the owner's URN, fetch it through
 * getMessagingJson, parse the JSON, check that the page is whole, then fit the records and settle
 * them with the request's receipt. A stage that fails ends the read with its own outcome, so the
 * order of the checks decides which refusal is reported. The profile read uses a batch reader
 * instead and collects its receipt through a callback. No paging state is kept here: a caller
 * continues by passing back the returned cursor.
 */
import type { DeviceJobReceipt } from '@zenqo/contracts/devices/device-jobs.ts'
import type { LinkedInReadReceipt } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { parseDmConversationPage } from '../../../../linkedin/messaging/conversations.ts'
import { type DmPageCoverage, parseDmMessagePage } from '../../../../linkedin/messaging/messages.ts'
import { dmConversationPageUrl, dmMessagePageUrl } from '../../../../linkedin/messaging/page-urls.ts'
import { isAnomalyStatus } from '../../../../linkedin/pacing/throttle-pause.ts'
import type { VoyagerProfile } from '../../../../linkedin/parsing/records.ts'
import { createLinkedInProfileBatchReader, PROFILE_BATCH_SIZE } from '../../../../linkedin/profiles/batch-reader.ts'
import { type DeviceJobOpOutcome, durationSince, failure, settled, SIGNED_OUT, transient } from '../outcome.ts'
import { fitConversations, fitMessages } from './fit.ts'
import { oldestOf, resultConversationOf, resultMessagesOf } from './message-records.ts'
import { type DirectReadDeps, getMessagingJson } from './messaging-get.ts'
import { blockedOutcome, receiptOf } from './receipts.ts'

/** The ops that read LinkedIn's API directly. A page that cannot be shown complete is refused, never posted in part. */
export interface DeviceJobReads {
  profiles(urns: readonly string[]): Promise<DeviceJobOpOutcome>
  conversations(before?: number, cursor?: string): Promise<DeviceJobOpOutcome>
  messages(conversationUrn: string, cursor?: string): Promise<DeviceJobOpOutcome>
}

const MESSAGE_PAGE_COUNT = 10

const unsupportedQuery = (receipt: DeviceJobReceipt) =>
  settled({ ...receipt, classification: 'malformed' }, failure('unsupported_query'))
const unsupportedPage = (receipt: DeviceJobReceipt) =>
  settled({ ...receipt, classification: 'unsupported_page' }, { outcome: 'unsupported_page' })
/**
 * The receipt is optional because a scope mismatch can surface while the URL is being built,
 * before any request exists to describe.
 */
const accountChanged = (receipt?: DeviceJobReceipt) =>
  settled({ ...receipt, classification: 'restricted' }, { outcome: 'signed_out', code: 'account_changed' })
/**
 * For a URL that could not be built: no request went out, so the receipt has no status or
 * duration.
 */
const unsent = (code: string) => settled({ classification: 'unknown' }, failure(code))

export function createDeviceJobReads(
  deps: DirectReadDeps & { ownerUrn: string | null; recordAnomaly(): Promise<void> },
): DeviceJobReads {
  const { pins, ownerUrn, time } = deps
  return {
    async profiles(urns) {
      const startedAt = time.now()
      // Filled by the reader's callback during the read. If the callback never runs it stays
      // undefined, and receiptOf falls back to 'unknown' with null fields.
      let observed: LinkedInReadReceipt | undefined
      const read = createLinkedInProfileBatchReader(deps, receipt => {
        observed = receipt
      })
      // URNs past PROFILE_BATCH_SIZE are not read, and the result does not mention them.
      const batch = await read(urns.slice(0, PROFILE_BATCH_SIZE))
      const receipt = receiptOf(observed, durationSince(startedAt, time))
      if (!batch.ok) {
        const { kind, status } = batch.error
        // Checked before the error kind, so that a refusal of the whole account is not reported as
        // a plain failure of this read.
        const blocked = blockedOutcome(status, receipt)
        if (blocked) return blocked
        return kind === 'transport' ? transient(kind) : settled(receipt, failure(kind))
      }
      // A batch can succeed as a whole while single entries were refused with an anomaly status.
      // That is recorded, yet the profiles that did arrive are still returned as 'ok'.
      const isThrottled = batch.data.some(
        entry => entry.status !== 'available' && isAnomalyStatus(entry.providerStatus),
      )
      if (isThrottled) await deps.recordAnomaly()
      const people = batch.data.flatMap(entry =>
        entry.status === 'available' ? [personOf(entry.urn, entry.profile)] : [],
      )
      return settled({ ...receipt, classification: 'available' }, { outcome: 'ok', people })
    },

    async conversations(before, cursor) {
      if (!ownerUrn) return SIGNED_OUT
      const url = dmConversationPageUrl(pins, { ownerNativeUrn: ownerUrn, before, cursor }, time.now())
      if (!url.ok) return unsent(url.error)
      const answer = await getMessagingJson(url.data, deps)
      if (answer.kind === 'stopped') return answer.outcome

      const { receipt } = answer
      // Either argument marks a continuation. The test is against undefined, so a null passed here
      // would count as a later page.
      const isLaterPage = before !== undefined || cursor !== undefined
      const unreadable = isLaterPage ? unsupportedPage(receipt) : unsupportedQuery(receipt)
      if (answer.kind === 'failed') {
        // A first page that fails without being stale gets its own code, 'conversation_list';
        // stale or later pages share the unreadable outcome.
        return isLaterPage || answer.isStale ? unreadable : settled(receipt, failure('conversation_list'))
      }
      const page = parseDmConversationPage(answer.json, ownerUrn)
      if (!page.ok) return page.error === 'invalid_scope' ? accountChanged(receipt) : unreadable
      const { missingConversationUrns, nextCursor, olderBoundaryKnown } = page.data
      // Without a next cursor the page must prove that it reaches the oldest conversation. A null
      // cursor with olderBoundaryKnown true is the last page; with false, the list may have been
      // cut off, so it is refused.
      if (missingConversationUrns.length > 0 || (!nextCursor && !olderBoundaryKnown)) return unsupportedQuery(receipt)

      const conversations = fitConversations(
        page.data.conversations.map(entry => resultConversationOf(entry, ownerUrn)),
      )
      // Taken from the fitted list, so it describes the conversations in this result and not those
      // on the raw page.
      const oldestAt = oldestOf(conversations.map(({ lastActivityAt }) => lastActivityAt))
      return settled(receipt, {
        outcome: 'ok',
        conversations,
        hasMore: nextCursor !== null,
        cursor: nextCursor,
        oldestAt,
      })
    },

    async messages(conversationUrn, cursor) {
      if (!ownerUrn) return SIGNED_OUT
      const input = {
        ownerNativeUrn: ownerUrn,
        conversationUrn,
        requestedCount: MESSAGE_PAGE_COUNT,
        previousCursor: cursor,
      }
      const url = dmMessagePageUrl(pins, input, time.now())
      // Unlike in conversations, the URL builder can already find that the conversation is outside
      // the owner's scope, so this ends before a request is made.
      if (!url.ok) return url.error === 'invalid_scope' ? accountChanged() : unsent(url.error)
      const answer = await getMessagingJson(url.data, deps)
      if (answer.kind === 'stopped') return answer.outcome

      const { receipt } = answer
      if (answer.kind === 'failed') {
        // Tested before staleness, so a missing conversation is reported as not found even when
        // the answer is also marked stale.
        if (answer.status === 404) return settled(receipt, { outcome: 'not_found' })
        return answer.isStale ? unsupportedQuery(receipt) : settled(receipt, failure('message_page'))
      }
      const page = parseDmMessagePage(answer.json, input)
      if (!page.ok) return page.error === 'invalid_scope' ? accountChanged(receipt) : unsupportedQuery(receipt)
      if (!isWholeAndAdvances(page.data.coverage, cursor)) return unsupportedQuery(receipt)

      const messages = fitMessages(resultMessagesOf(page.data.messages))
      const { previousCursor } = page.data.coverage
      const oldestAt = oldestOf(messages.map(({ deliveredAt }) => deliveredAt))
      return settled(receipt, {
        outcome: 'ok',
        messages,
        cursor: previousCursor,
        hasMore: previousCursor !== null,
        oldestAt,
      })
    },
  }
}

/**
 * An older cursor equal to the one just sent would make the caller fetch the same page forever, so
 * it fails. Each end of the page needs either a known boundary or a cursor leading past it. For a
 * first page, sentCursor is undefined and a null previousCursor still differs from it, so a short
 * conversation with both boundaries known passes.
 */
const isWholeAndAdvances = (coverage: DmPageCoverage, sentCursor: string | undefined) =>
  coverage.missingMessageUrns.length === 0 &&
  coverage.previousCursor !== sentCursor &&
  (coverage.olderBoundaryKnown || Boolean(coverage.previousCursor)) &&
  (coverage.newerBoundaryKnown || Boolean(coverage.nextCursor))

/**
 * Blank name parts are skipped: 'Ada' and ' ' give 'Ada', and two blank parts give the public
 * identifier.
 */
const personOf = (urn: string, profile: VoyagerProfile) => ({
  name: [profile.firstName, profile.lastName].filter(part => part.trim()).join(' ') || profile.publicIdentifier,
  urn,
  vanity: profile.publicIdentifier || null,
  headline: profile.headline,
  // A profile read does not report it.
  degree: null,
})
