/*
 * Names the events and builds guards for payloads that travel with them. The guards come from
 * strict schemas assembled out of the page checks, so an extra key or a malformed id turns the
 * whole payload away. Failure payloads carry a code and the request or failure they answer, which
 * shows the receiver which attempt they concern. Nothing here links a name to its guard, so a
 * listener has to pick the matching one.
 */
import { z } from 'zod'
import { boundedText } from '../fields.ts'
import {
  continuationFits,
  guardOf,
  pageContinuation,
  pageHandle,
  pageHostFailure,
  pagePointer,
  pageProof,
  pageUuid,
  pageVerification,
} from './page-checks.ts'

// The window events between a page in a browser and the extension. On the desktop the bridge carries the same records.

export const EVENT_LOCAL_TOOL_REQUEST = 'zenqo:local-tool-request'
export const EVENT_LOCAL_TOOL_EXECUTION_ACCEPTED = 'zenqo:local-tool-execution-accepted'
export const EVENT_LOCAL_TOOL_EXECUTION_DELIVERY_FAILURE = 'zenqo:local-tool-execution-delivery-failure'
export const EVENT_LOCAL_TOOL_CONTINUE = 'zenqo:local-tool-continue'
export const EVENT_LOCAL_TOOL_FAILURE = 'zenqo:local-tool-failure'
export const EVENT_LOCAL_TOOL_BINDING_VERIFY_REQUEST = 'zenqo:local-tool-binding-verify-request'
export const EVENT_LOCAL_TOOL_BINDING_VERIFY_RESULT = 'zenqo:local-tool-binding-verify-result'
export const EVENT_LOCAL_TOOL_CHAT_CONTINUE_REQUEST = 'zenqo:local-tool-chat-continue-request'
export const EVENT_LOCAL_TOOL_CHAT_CONTINUE_RESULT = 'zenqo:local-tool-chat-continue-result'
export const EVENT_LOCAL_TOOL_CHAT_CONTINUE_FAILURE = 'zenqo:local-tool-chat-continue-failure'
export const EVENT_LOCAL_TOOL_FAILURE_RECOVERY_REQUEST = 'zenqo:local-tool-failure-recovery-request'
export const EVENT_LOCAL_TOOL_FAILURE_RECOVERY_RESULT = 'zenqo:local-tool-failure-recovery-result'
export const EVENT_LOCAL_TOOL_FAILURE_RECOVERY_FAILURE = 'zenqo:local-tool-failure-recovery-failure'

/**
 * Counts characters of the text, not bytes: 8,388,608 of them.
 */
export const MAX_CHAT_STREAM_CHARS = 8 * 1024 * 1024

const code = z.enum(['unavailable', 'protocol_error'])
/**
 * Holds the pointer alone. A successful chat result instead carries the full continuation, with
 * its proof or null.
 */
const continuationRequest = z.strictObject({ continuation: pagePointer })

export const isLocalToolPageContinuationRequest = guardOf(continuationRequest)
export const isLocalToolPageExecutionAccepted = guardOf(z.strictObject({ request: pageHandle }))
export const isLocalToolPageExecutionDeliveryFailure = guardOf(z.strictObject({ code, request: pageHandle }))
export const isLocalToolProviderBindingVerificationEvent = guardOf(
  z.strictObject({ proof: pageProof, verification: pageVerification }),
)
/**
 * Accepts only a finished stream: the text must end with a "data: [DONE]" line and the blank line
 * after it, with either kind of line break. A stream cut off earlier is refused, as is a status
 * other than 200.
 */
export const isLocalToolPageChatContinuationResult = guardOf(
  z.strictObject({
    body: boundedText(1, MAX_CHAT_STREAM_CHARS).regex(/(^|\n)data: \[DONE\]\r?\n\r?\n$/),
    contentType: z.literal('text/event-stream'),
    conversationId: pageUuid.nullable(),
    request: pageContinuation,
    status: z.literal(200),
  }),
)
export const isLocalToolPageChatContinuationFailure = guardOf(z.strictObject({ code, request: continuationRequest }))
/**
 * The failure stands in for the invocation. If it expected version 1, the continuation must name
 * the same mission at version 2 or later.
 */
export const isLocalToolPageFailureRecoveryResult = guardOf(
  z
    .strictObject({ continuation: pageContinuation, failure: pageHostFailure })
    .refine(({ continuation, failure }) => continuationFits(continuation, failure)),
)
export const isLocalToolPageFailureRecoveryFailure = guardOf(z.strictObject({ code, failure: pageHostFailure }))
