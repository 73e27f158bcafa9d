import { z } from 'zod'
import type { SearchPeopleInput } from '../linkedin/atomic-read/requests.ts'

// A device job is a list of numbered LinkedIn reads ("ops"). The server releases them in portions, and the device posts
// one result for each.

export const DEVICE_JOB_PATH = '/api/device/v1/jobs'
export const JOB_WAKE_PATH = `${DEVICE_JOB_PATH}/wake`
export const DEVICE_JOBS_CAPABILITY = 'device-jobs-v1'
/** The token of a `zenqo://jobs/claim` link. */
export const CLAIM_TOKEN = /^[\w-]{94}$/
/** Higher runs first. The user is waiting for a job that they claimed from a link. */
export const JOB_PRIORITY = { claimed: 100 } as const

/** The last two name abilities, not kinds of op: message reads by cursor, and searches through a connector. */
export const DEVICE_JOB_SUPPORTED_OPS = [
  'shared_connections',
  'search_people',
  'profiles',
  'profile_by_vanity',
  'profile_full',
  'resolve_location',
  'message_conversations',
  'message_page',
  'message_history_cursors',
  'connection_of',
] as const

export const PAUSE_REASONS = ['challenge', 'rate_limited', 'signed_out', 'monthly_limit', 'budget', 'offline'] as const
export type PauseReason = (typeof PAUSE_REASONS)[number]

/** These concern the LinkedIn account, and so every job of the device. */
const DEVICE_WIDE: readonly unknown[] = ['challenge', 'signed_out', 'rate_limited'] satisfies PauseReason[]
export const isDeviceWide = (reason: unknown) => DEVICE_WIDE.includes(reason)

/** Tolerant, so that a newer server's job is still held and worked on. */
export type DeviceJobView = z.infer<typeof DeviceJobView>
export const DeviceJobView = z.object({
  id: z.string(),
  title: z.string().catch(''),
  kind: z.string().catch(''),
  quiet: z.boolean().catch(false),
  priority: z.number().catch(0),
  /** "paused" means that the server holds the job. */
  state: z.string().catch(''),
  stateReason: z.string().nullable().catch(null),
  resumeAfter: z.string().nullable().catch(null),
})

/** `connectionOf` may be a whole profile URN here. */
export type DeviceJobQuery = Omit<SearchPeopleInput, 'page'>

/** The device keeps ops as they come. One that lacks a member fails when it runs. */
export type DeviceJobOp = { seq: number } & (
  | { op: 'shared_connections'; anchorUrn: string; page: number; keywords?: string | null }
  | { op: 'search_people'; query: DeviceJobQuery; page: number }
  | { op: 'profile_by_vanity'; vanity: string }
  | { op: 'profile_full'; urn: string; vanity?: string | null }
  | { op: 'resolve_location'; text: string }
  | { op: 'profiles'; urns: string[] }
  | { op: 'message_conversations'; before?: number | null; cursor?: string | null }
  | { op: 'message_page'; conversationUrn: string; cursor?: string | null }
)
export type DeviceJobOpOf<Kind extends DeviceJobOp['op']> = Extract<DeviceJobOp, { op: Kind }>

export type DeviceJobReceipt = z.infer<typeof DeviceJobReceipt>
export const DeviceJobReceipt = z.strictObject({
  classification: z.enum([
    'available',
    'unknown',
    'transport',
    'restricted',
    'challenge',
    'rate_limited',
    'not_found',
    'malformed',
    'unsupported_page',
  ]),
  providerCode: z.string().optional(),
  httpStatus: z.int().min(100).max(999).nullish(),
  challengeMarker: z.enum(['cloudflare', 'checkpoint']).nullish(),
  durationMs: z.int().min(0).optional(),
})

/** What the device posts for an op. An "ok" result also has the members of its kind. */
export type DeviceJobOpResult = z.infer<typeof DeviceJobOpResult>
export const DeviceJobOpResult = z.strictObject({
  receipt: DeviceJobReceipt,
  result: z.looseObject({
    outcome: z.enum(['ok', 'failed', 'signed_out', 'challenge', 'rate_limited', 'not_found', 'unsupported_page']),
    code: z.string().optional(),
  }),
})

export type DeviceJobHeartbeat = z.infer<typeof DeviceJobHeartbeat>
export const DeviceJobHeartbeat = z.object({ queuePosition: z.int().min(0), state: z.enum(['queued', 'paused']) })
