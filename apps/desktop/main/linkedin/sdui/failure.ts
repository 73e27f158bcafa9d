import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { UnrecognizedDetail } from './people/people-flight.ts'

// SDUI is LinkedIn's server-driven UI: pages and actions that answer with a component tree in place of data.

type SduiCapability = 'discoverPeople' | 'findRelationshipCandidates'

/** Which proof a page failed. */
type SduiCheck =
  | UnrecognizedDetail
  | 'final_url'
  | 'final_url_missing'
  | 'scope_unattested'
  | 'unfamiliar_html'
  | 'flight_missing'
  | 'degree_mismatch'

/** A pin is invalid (status 0), or LinkedIn no longer accepts it. */
interface DescriptorBreak {
  reason: 'descriptor_broken'
  surface: 'sdui'
  descriptorKey: string
  status: number
  counter: number
}

export type SduiProblem =
  | DescriptorBreak
  | { reason: 'budget_exhausted'; kind: 'read' }
  | { reason: 'session_required' | 'rate_limited' | 'checkpoint_required'; status: number; message: string }
  | { reason: 'provider_error'; status: number | null; message: string }
  | { reason: 'unrecognized_response'; status: 200; check?: SduiCheck; message: string }
  | { reason: 'timeout' | 'cancelled'; message: string }

export type SduiReadFailure =
  | (SduiProblem & { capability: SduiCapability })
  | { reason: 'unsupported_page'; page: number }
export type SduiResult<Data> = Result<Data, SduiReadFailure>

export const sduiFailure = (capability: SduiCapability, problem: SduiProblem) => err({ ...problem, capability })

export const unrecognized = (message: string, check?: SduiCheck): SduiProblem => ({
  reason: 'unrecognized_response',
  status: 200,
  ...(check && { check }),
  message,
})

type DescriptorContext = Pick<DescriptorBreak, 'surface' | 'descriptorKey' | 'counter'>
export type EmitBreak = (event: DescriptorBreak) => void

export const isDescriptorBreakStatus = (status: number) => status === 400 || status === 410

export function reportDescriptorBreak(context: DescriptorContext, status: number, emit?: EmitBreak): DescriptorBreak {
  const event: DescriptorBreak = { reason: 'descriptor_broken', ...context, status }
  emit?.(event)
  return event
}

export function classifyDescriptorStatus(
  context: DescriptorContext,
  status: number,
  emit?: EmitBreak,
): Result<undefined, DescriptorBreak> {
  return isDescriptorBreakStatus(status) ? err(reportDescriptorBreak(context, status, emit)) : ok()
}
