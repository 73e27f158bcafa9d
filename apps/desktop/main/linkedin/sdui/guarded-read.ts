import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { type LinkedInHttpPort, type LinkedInHttpRequest, SYNTHETIC_STATUS } from '../http-port.ts'
import type { PinKey, VoyagerPins } from '../pins/pins.ts'
import type { ReadBudget } from '../read-budget.ts'
import { classifyLinkedInAuthShell } from '../window/auth-shell.ts'
import { classifyDescriptorStatus, type EmitBreak, reportDescriptorBreak, type SduiProblem } from './failure.ts'

export const DEFAULT_SDUI_TIMEOUT_MS = 12_000

export interface SduiReadDeps {
  pins: VoyagerPins
  http: LinkedInHttpPort
  budget: ReadBudget
  /** Copied into descriptor-break events. */
  counter: number
  emitBreak?: EmitBreak
  fetchTimeoutMs?: number
}

interface GuardedRead {
  request: Omit<LinkedInHttpRequest, 'timeoutMs'>
  /** The pin that LinkedIn rejects with a 400 or 410. */
  descriptorKey: PinKey
  /** How failure messages name the read, its endpoint and what it should have returned. */
  names: { read: string; endpoint: string; content: string }
  /** Runs before the body is looked at. */
  checkFinalUrl?(finalUrl: string | undefined): SduiProblem | null
}

export const invalidPin = ({ counter, emitBreak }: SduiReadDeps, descriptorKey: PinKey) =>
  reportDescriptorBreak({ surface: 'sdui', descriptorKey, counter }, 0, emitBreak)

/** Spends one read on one request, and returns the body unless LinkedIn refused it in any of its ways. Never throws. */
export async function guardedRead(
  deps: SduiReadDeps,
  read: GuardedRead,
): Promise<Result<{ body: string; finalUrl: string | undefined }, SduiProblem>> {
  if (!(await deps.budget.tryConsume('read')).ok) return err({ reason: 'budget_exhausted', kind: 'read' })
  const refuse = async (problem: SduiProblem) => {
    if (problem.reason === 'rate_limited' || problem.reason === 'checkpoint_required') await deps.budget.recordAnomaly()
    return err(problem)
  }
  try {
    const timeoutMs = deps.fetchTimeoutMs ?? DEFAULT_SDUI_TIMEOUT_MS
    const response = await deps.http.fetch({ ...read.request, timeoutMs })
    const context = { surface: 'sdui', descriptorKey: read.descriptorKey, counter: deps.counter } as const
    const descriptor = classifyDescriptorStatus(context, response.status, deps.emitBreak)
    if (!descriptor.ok) return descriptor
    const problem = response.ok ? read.checkFinalUrl?.(response.finalUrl) : statusProblem(response.status, read)
    if (problem) return await refuse(problem)

    const body = await response.text()
    const shell = classifyLinkedInAuthShell(body)
    if (!shell) return ok({ body, finalUrl: response.finalUrl })
    return await refuse({
      reason: shell === 'checkpoint' ? 'checkpoint_required' : 'session_required',
      status: 200,
      message: `LinkedIn returned a ${shell} shell instead of ${read.names.content}`,
    })
  } catch (error) {
    return err(thrownProblem(error, read))
  }
}

function statusProblem(status: number, { names }: GuardedRead): SduiProblem {
  switch (status) {
    case 401:
    case 403:
      return { reason: 'session_required', status, message: `${names.read} requires a live session (${status})` }
    case 429:
      return { reason: 'rate_limited', status, message: `${names.read} was rate limited` }
    case SYNTHETIC_STATUS.checkpoint:
      return { reason: 'checkpoint_required', status, message: 'LinkedIn requires an account checkpoint' }
    default:
      return { reason: 'provider_error', status, message: `${names.endpoint} returned ${status}` }
  }
}

function thrownProblem(error: unknown, { names }: GuardedRead): SduiProblem {
  if (!(error instanceof Error)) return { reason: 'provider_error', status: null, message: String(error) }
  if (error.name === 'TimeoutError') return { reason: 'timeout', message: `${names.read} timed out` }
  if (error.name === 'AbortError') return { reason: 'cancelled', message: `${names.read} cancelled` }
  return { reason: 'provider_error', status: null, message: error.message }
}
