/** From the worst to the best. */
export const SEVERITIES = ['fatal', 'error', 'warn', 'info', 'pass'] as const
export type Severity = (typeof SEVERITIES)[number]

export interface DoctorFinding {
  severity: Severity
  /** Stays the same from one release to the next. */
  code: string
  layer: LayerName
  summary: string
  evidence?: object
  /** Where to look next. */
  suggestion?: string
}

export type LayerName = 'auth' | 'provider' | 'engine' | 'schema' | 'sync-engine' | 'queries' | 'cross-layer'

export interface DoctorLayer {
  layer: LayerName
  status: 'pass' | 'warn' | 'fail' | 'skip'
  findings: DoctorFinding[]
  metrics?: object
}

/** A finding before it is known to which layer it belongs. */
export type Finding = Omit<DoctorFinding, 'layer'>

/** These layers only fail when nothing works. */
const TOLERANT_LAYERS: readonly LayerName[] = ['auth', 'schema']

/** A layer with what was found in it. The status derives from that, unless it is given. */
export function createLayer(
  layer: LayerName,
  found: readonly (Finding | false | null | undefined)[],
  metrics?: object,
  status?: DoctorLayer['status'],
): DoctorLayer {
  const findings = found.flatMap(finding => (finding ? [{ ...finding, layer }] : []))
  const has = (...severities: Severity[]) => findings.some(({ severity }) => severities.includes(severity))
  const hasFailed = has('fatal') || (has('error') && !TOLERANT_LAYERS.includes(layer))
  // Every dashboard has tables that no screen reads at the moment, so 'info' findings don't count there.
  const isWorthALook = layer === 'cross-layer' ? has('warn') : findings.length > 0
  const derived = hasFailed ? 'fail' : isWorthALook ? 'warn' : 'pass'
  return { layer, status: status ?? derived, findings, ...(metrics && { metrics }) }
}

export const countSeverities = (findings: readonly DoctorFinding[]): Record<Severity, number> => {
  const count = (wanted: Severity) => findings.filter(({ severity }) => severity === wanted).length
  return { fatal: count('fatal'), error: count('error'), warn: count('warn'), info: count('info'), pass: count('pass') }
}
