/*
 * Declares the tools that take a draft through approval to a send. `request_send_approval` takes a
 * draft and its revision and returns an `approvalRef`; `get_send_approval` is polled with it until
 * the state is `approved` and the answer carries an `approvalReceipt`. A send tool requires both
 * values and returns a `sendRef`, which the get and cancel tools of that channel take. The
 * required inputs enforce this order, since a send cannot be called without a receipt.
 */
import { idempotencyKeySchema as idempotencyKey, object, reference } from '../schemas/blocks.ts'
import {
  approvalReceiptSchema,
  approvalStatusSchema,
  emailSendReceiptSchema,
  linkedinSendReceiptSchema,
  revisionSchema,
} from '../schemas/receipts.ts'
import { defineTool, reads, writes, type ToolDefinition } from './tool.ts'

/**
 * Typing the constants below with this checks their categories and scopes against the allowed
 * values, and keeps those types when they are spread.
 */
type Shared = Pick<ToolDefinition, 'category' | 'scopes' | 'outputSchema'>

/**
 * Approval lists `write:drafts` and no send scope, so asking for approval and sending are separate
 * permissions.
 */
const approval: Shared = { category: 'approval', scopes: ['write:drafts'], outputSchema: approvalStatusSchema }
/**
 * The send, get and cancel tools of a channel spread the same object, so reading a send's state
 * also lists the send scope.
 */
const email: Shared = { category: 'send', scopes: ['send:email'], outputSchema: emailSendReceiptSchema }
const linkedin: Shared = { category: 'send', scopes: ['send:linkedin'], outputSchema: linkedinSendReceiptSchema }

/**
 * Names the approval but no draft, recipient or body, so the call has no field through which to
 * change the approved text.
 */
const sendInput = object({ approvalRef: reference, approvalReceipt: approvalReceiptSchema, idempotencyKey })
const pollInput = object({ sendRef: reference })
/**
 * As in the other tools here that change something, a key goes with the reference; the polls take
 * the reference alone.
 */
const cancelInput = object({ sendRef: reference, idempotencyKey })

/**
 * `request_send_approval` takes `revision` beside `draftRef`, since the draft reference alone
 * would not say which edit the user approves. `send_linkedin_dm` is the one entry with an
 * availability and a host capability; the get and cancel tools for LinkedIn keep the `server`
 * default. Polls use the `status_poll` rate class, and everything else, cancelling included, uses
 * `send_guarded`. The shared object is spread first, so a field repeated in an entry would replace
 * the shared one.
 */
export const SEND_TOOLS = [
  defineTool({
    ...approval,
    name: 'request_send_approval',
    description:
      'Freeze an exact draft revision and ask the user to approve it in Zenqo. It gives no authority to send until the user has approved.',
    rateLimitClass: 'send_guarded',
    annotations: writes('Request send approval', { destructiveHint: true }),
    inputSchema: object({ draftRef: reference, revision: revisionSchema, idempotencyKey }),
  }),
  defineTool({
    ...approval,
    name: 'get_send_approval',
    description:
      'Read the state of one approval request. An approved receipt is returned only to the user, workspace and client that it is bound to.',
    rateLimitClass: 'status_poll',
    annotations: reads('Get send approval'),
    inputSchema: object({ approvalRef: reference }),
  }),
  defineTool({
    ...email,
    name: 'send_email',
    description:
      'Consume one exact, unexpired approval receipt and queue its frozen email. It can be cancelled until the queue claims it.',
    rateLimitClass: 'send_guarded',
    annotations: writes('Send email', { destructiveHint: true, openWorldHint: true }),
    inputSchema: sendInput,
  }),
  defineTool({
    ...linkedin,
    name: 'send_linkedin_dm',
    description:
      'Consume one approval receipt and send its LinkedIn message. Only the user’s live browser extension can send it.',
    availability: 'chrome_extension_live',
    requiredHostCapabilities: ['linkedin.send_dm'],
    rateLimitClass: 'send_guarded',
    annotations: writes('Send LinkedIn DM', { destructiveHint: true, openWorldHint: true }),
    inputSchema: sendInput,
  }),
  defineTool({
    ...email,
    name: 'get_email_send',
    description: 'Read the queue state and the provider’s outcome of one approved email send.',
    rateLimitClass: 'status_poll',
    annotations: reads('Get email send'),
    inputSchema: pollInput,
  }),
  defineTool({
    ...linkedin,
    name: 'get_linkedin_dm_send',
    description: 'Read the queue state of one LinkedIn send, and the outcome that the extension reported.',
    rateLimitClass: 'status_poll',
    annotations: reads('Get LinkedIn DM send', { openWorldHint: true }),
    inputSchema: pollInput,
  }),
  defineTool({
    ...email,
    name: 'cancel_email_send',
    description: 'Cancel an email before the queue claims it. A claimed or sent email cannot be undone.',
    rateLimitClass: 'send_guarded',
    annotations: writes('Cancel scheduled send', { destructiveHint: true }),
    inputSchema: cancelInput,
  }),
  defineTool({
    ...linkedin,
    name: 'cancel_linkedin_dm',
    description: 'Cancel a LinkedIn message before the provider starts it.',
    rateLimitClass: 'send_guarded',
    annotations: writes('Cancel LinkedIn DM', { destructiveHint: true }),
    inputSchema: cancelInput,
  }),
]
