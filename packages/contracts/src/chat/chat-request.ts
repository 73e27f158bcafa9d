import { z } from 'zod'
import { boundedText, trimmedText, units, uuid } from '../fields.ts'
import { SUPPORTED_CHAT_LOCAL_TOOL_PROTOCOL_VERSIONS } from '../local-tools/records.ts'

export const ChatLocalToolProtocolVersion = z.enum(SUPPORTED_CHAT_LOCAL_TOOL_PROTOCOL_VERSIONS)

export const ChatMessage = z.object({ role: z.enum(['user', 'assistant']), content: boundedText(1, 20_000) })

/** The kind of page that a turn was started from. */
export type ChatPageContext = z.infer<typeof ChatPageContext>
export const ChatPageContext = z.enum([
  'inbox',
  'connections',
  'search',
  'profile',
  'other',
  'home',
  'chat',
  'company',
  'groups',
  'maps',
  'calendar',
  'reminders',
  'settings',
])

export const ChatSubject = z.object({
  kind: z.enum(['person', 'company', 'people_search']),
  name: trimmedText(1, 200),
  linkedinUrl: z.url().check(units(0, 500)).optional(),
  searchWords: boundedText(0, 500).optional(),
})

/** The request of the product's other clients. The desktop page sends `ChatTurnRequest`, which this would refuse. */
export const ChatRequest = z
  .object({
    turnId: uuid.optional(),
    messages: z.array(ChatMessage).min(1).max(50),
    conversationId: uuid.optional(),
    pageContext: ChatPageContext.optional(),
    subject: ChatSubject.optional(),
    /** Sent by older clients. The initiating device is taken from the credential, never from this field. */
    deviceId: uuid.optional(),
    deviceUnavailableReason: z.enum(['extension_unavailable', 'outdated_extension', 'wrong_zenqo_account']).optional(),
    localToolProtocolVersion: ChatLocalToolProtocolVersion.optional(),
  })
  .refine(request => !request.localToolProtocolVersion || request.turnId !== undefined, {
    path: ['turnId'],
    error: 'turnId is required for the local-tool protocol',
  })
