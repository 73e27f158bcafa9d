import { z } from 'zod'

export const TELEMETRY_AUDIENCE_PATH = '/api/telemetry/audience'
export const MEMBER_KINDS = ['member', 'company'] as const

/** Whether analytics may count this session. A request without a session gets 401. */
export const telemetryAudienceResponse = z.strictObject({
  member_kind: z.enum(MEMBER_KINDS).nullable(),
  device_events: z.boolean(),
})
export type TelemetryAudience = z.infer<typeof telemetryAudienceResponse>
