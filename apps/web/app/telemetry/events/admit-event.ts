/*
 * Checks an event against the product table: its name, its sender, each given property and finally
 * the audience. The first failure decides the reason, so the order of checks is visible to
 * callers. `admitEnvelope` runs the same checks on surface and member kind alone, and `isAdmitted`
 * turns the outcome into a boolean.
 */
import { MEMBER_KINDS } from '@zenqo/contracts/telemetry-audience.ts'
import { PRODUCT_EVENTS, type Sender, SURFACES } from './product-events.ts'
import { oneOf, valid } from './value-rules.ts'

export type Properties = Readonly<Record<string, unknown>>
export type Admission = { ok: true; properties: Properties } | { ok: false; reason: string }

const surfaceRule = oneOf(SURFACES)
const COMMON_RULES = new Map([
  ['surface', surfaceRule],
  ['member_kind', oneOf(MEMBER_KINDS)],
])

const refuse = (reason: string): Admission => ({ ok: false, reason })

export function admitEvent(sender: Sender, event: string, props: Properties): Admission {
  const spec = PRODUCT_EVENTS.get(event)
  if (!spec) return refuse('unlisted_event')
  if (spec.sender !== sender && spec.sender !== 'both') return refuse('wrong_sender')
  // Undefined values are left out of the checks and of the admitted properties.
  const given = Object.entries(props).filter(([, value]) => value !== undefined)
  for (const [key, value] of given) {
    // The event's own rule comes before a common one of the same name.
    const rule = spec.props.get(key) ?? COMMON_RULES.get(key)
    if (!rule) return refuse(`unlisted_property:${key}`)
    if (!valid(rule, value)) return refuse(`unlisted_value:${key}`)
  }
  if (props['surface'] === undefined) return refuse('missing_surface')
  const memberKind = props['member_kind']
  // A missing member kind passes only for events open to anyone. A kind other than `member` is
  // refused even there, as with `$pageview` and `company`.
  const isAudience = memberKind === 'member' || (memberKind === undefined && spec.audience === 'anyone')
  return isAudience ? { ok: true, properties: Object.fromEntries(given) } : refuse('not_a_member')
}

/** For an event whose properties are shaped later. */
export function admitEnvelope(sender: Sender, event: string, surface?: string, memberKind?: string): Admission {
  // An invalid surface empties the envelope, so a listed event from the right sender is refused as
  // `missing_surface`.
  const known = valid(surfaceRule, surface) ? { surface, member_kind: memberKind } : {}
  const admission = admitEvent(sender, event, known)
  return admission.ok ? { ok: true, properties: {} } : admission
}

/** Warns of a refusal that a developer can mend. */
export function isAdmitted(admission: Admission): boolean {
  if (!admission.ok && admission.reason !== 'not_a_member') console.warn('[analytics] event refused', admission.reason)
  return admission.ok
}
