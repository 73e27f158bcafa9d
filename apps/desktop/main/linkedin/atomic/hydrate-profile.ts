import { type HydrateProfileResult, hydrateProfileResultSchema } from '@zenqo/contracts/linkedin/atomic-read/profile.ts'
import type { AtomicReadErrorCode } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { SYNTHETIC_STATUS } from '../http-port.ts'
import type { VoyagerProfile } from '../parsing/records.ts'
import type { ReadBudget } from '../read-budget.ts'
import { voyagerStatusOf } from '../voyager-error.ts'
import { type AtomicReadFailure, failed } from './outcome.ts'
import { hydrateResultFromProfile } from './profile-evidence.ts'

export interface HydrateProfileDeps {
  fetchProfile(publicId: string): Promise<VoyagerProfile | null>
  budget: ReadBudget
  time: Pick<Time, 'now'>
}

export async function executeHydrateProfileRead(
  payload: { publicId: string },
  { fetchProfile, budget, time }: HydrateProfileDeps,
): Promise<{ ok: true; resultSummary: string; resultJson: HydrateProfileResult } | AtomicReadFailure> {
  const publicId = payload.publicId.trim()
  if (!publicId) return failed('bad_payload')
  if (!(await budget.tryConsume('read')).ok) return failed('rate_limited')

  let profile: VoyagerProfile | null
  try {
    profile = await fetchProfile(publicId)
  } catch (error) {
    const code = errorCodeOf(error)
    if (code === 'rate_limited' || code === 'checkpoint_required') await budget.recordAnomaly()
    return failed(code)
  }
  if (!profile) return failed('profile_not_found')

  const capturedAt = new Date(time.now()).toISOString()
  const resultJson = hydrateProfileResultSchema.safeParse(hydrateResultFromProfile(profile, capturedAt)).data
  return resultJson ? { ok: true, resultSummary: 'Hydrated the profile.', resultJson } : failed('unmappable_profile')
}

function errorCodeOf(error: unknown): AtomicReadErrorCode {
  if (error instanceof Error && error.name === 'TimeoutError') return 'timeout'
  if (error instanceof Error && error.name === 'AbortError') return 'cancelled'
  switch (voyagerStatusOf(error)) {
    case SYNTHETIC_STATUS.checkpoint:
      return 'checkpoint_required'
    case 429:
      return 'rate_limited'
    case 401:
      return 'no_session'
    default:
      return 'provider_error'
  }
}
