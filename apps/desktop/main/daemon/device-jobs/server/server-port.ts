/*
 * Maps the operations on device jobs to HTTP requests and their responses to parsed answers.
 * Claims and op results return refusals as answers, while listing treats them as errors. Claims
 * and lists also tell the server which ops this device supports and, where known, whose account it
 * uses.
 */
import {
  DEVICE_JOB_PATH,
  DEVICE_JOB_SUPPORTED_OPS,
  DEVICE_JOBS_CAPABILITY,
  type DeviceJobHeartbeat,
  type DeviceJobOpResult,
} from '@zenqo/contracts/devices/device-jobs.ts'
import { isCanonicalProfileUrn } from '../../../linkedin/profiles/batch-reader.ts'
import {
  type DeviceJobAnswer,
  type DeviceJobClaim,
  type ListedJob,
  parseDeviceJobAnswer,
  parseDeviceJobClaim,
  parseListedJobs,
} from './answers.ts'
import type { DeviceJobHttp } from './http.ts'

/** A link's token, or a job that this device already holds. */
export type ClaimTarget = { token: string } | { jobId: string }

/** Every call rejects when its request could not be made; `listClaimed` also for any status but 200. */
export interface DeviceJobServerPort {
  claim(target: ClaimTarget): Promise<DeviceJobClaim>
  postOp(jobId: string, seq: number, body: DeviceJobOpResult): Promise<DeviceJobAnswer>
  listClaimed(): Promise<ListedJob[]>
  heartbeat(jobId: string, body: DeviceJobHeartbeat): Promise<void>
  release(jobId: string, reason: string): Promise<void>
}

const CAPABILITIES = [DEVICE_JOBS_CAPABILITY, ...DEVICE_JOB_SUPPORTED_OPS.map(op => `device-op:${op}`)]

export function createDeviceJobServerPort({
  http,
  accountUrn,
}: {
  http: DeviceJobHttp
  accountUrn(): Promise<string | null>
}): DeviceJobServerPort {
  // Being async, it turns an error from `pathSegment` into a rejection, like that of a failed
  // request.
  const post = async (segments: (string | number)[], body: unknown) =>
    http([DEVICE_JOB_PATH, ...segments.map(pathSegment)].join('/'), { method: 'POST', body })

  async function account(): Promise<Record<string, string>> {
    const urn = await accountUrn()
    // The key is left out altogether when there is no canonical URN, since `URLSearchParams` would
    // send null as the text "null".
    return isCanonicalProfileUrn(urn) ? { accountUrn: urn } : {}
  }

  return {
    async claim(target) {
      const { status, body } = await post(['claim'], { ...target, capabilities: CAPABILITIES, ...(await account()) })
      return parseDeviceJobClaim(status, body)
    },
    async postOp(jobId, seq, result) {
      const { status, body } = await post([jobId, 'ops', seq], result)
      return parseDeviceJobAnswer(status, body)
    },
    async listClaimed() {
      const supportedOps = DEVICE_JOB_SUPPORTED_OPS.join(',')
      const query = new URLSearchParams({ claimed: 'me', supportedOps, ...(await account()) })
      const { status, body } = await http(`${DEVICE_JOB_PATH}?${query}`, { method: 'GET' })
      // An empty list would be taken to mean that this device holds no jobs, and reconciliation
      // would drop those in the queue.
      if (status !== 200) throw new Error(`device jobs list ${status}`)
      return parseListedJobs(body)
    },
    // The status is ignored here and for a release, so a refusal by the server goes unnoticed by
    // the caller.
    heartbeat: async (jobId, body) => void (await post([jobId, 'heartbeat'], body)),
    release: async (jobId, reason) => void (await post([jobId, 'release'], { reason })),
  }
}

/** Ids come from the server and must not steer a request elsewhere. A URL parser resolves dots even when encoded. */
function pathSegment(value: string | number): string {
  // A slash is encoded, so `a/../b` stays one segment, `a%2F..%2Fb`. Dots are left as they are,
  // hence the check below.
  const segment = encodeURIComponent(value)
  if (segment === '.' || segment === '..') throw new Error('invalid device job path')
  return segment
}
