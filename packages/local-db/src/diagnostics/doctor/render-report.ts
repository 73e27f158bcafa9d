/*
 * Prints a finished report to the console and hands it back unchanged. The headline comes first,
 * then the findings from worst to mildest, then the layers with their metrics, the comparison of
 * the tables and the raw report. Each group that is opened must be closed again, or whatever is
 * logged later ends up indented inside it.
 */
import { SEVERITIES, type Severity } from './finding.ts'
import type { DoctorReport } from './run-doctor.ts'

const GLYPHS: Record<Severity, string> = { fatal: '⛔', error: '✖', warn: '⚠', info: 'ℹ', pass: '✓' }
/**
 * Severities without a colour here, 'info' and 'pass', fall back to FINE.
 */
const COLORS: Partial<Record<Severity, string>> = { fatal: '#7f1d1d', error: '#b91c1c', warn: '#92400e' }
const FINE = '#065f46'

/** Prints the report to the console. */
export function renderReport(report: DoctorReport): DoctorReport {
  const { summary, findings, layers, tables } = report
  console.log(`%c${headline(summary)}`, headlineCss(summary))
  if (findings.length > 0) {
    console.group('findings')
    // Collects the findings severity by severity, which keeps the order of the layers within each:
    // warn A, fatal B, warn C is printed as B, A, C.
    for (const finding of SEVERITIES.flatMap(wanted => findings.filter(({ severity }) => severity === wanted))) {
      const { severity, layer, code, summary, evidence, suggestion } = finding
      console.groupCollapsed(`${GLYPHS[severity]} [${layer}] ${code} — ${summary}`)
      if (evidence) console.log('evidence', evidence)
      if (suggestion) console.log('suggestion:', suggestion)
      console.groupEnd()
    }
    console.groupEnd()
  }
  console.groupCollapsed('layers')
  console.table(layers.map(({ layer, status, findings }) => ({ layer, status, findings: findings.length })))
  for (const { layer, metrics } of layers) {
    if (!metrics) continue
    console.groupCollapsed(`${layer} metrics`)
    console.log(metrics)
    console.groupEnd()
  }
  console.groupEnd()
  console.groupCollapsed('per-table reconciliation')
  // `??` turns just an absent count into a dash, so a count of 0 stays visible. The minimum needs
  // its own test, because Math.min of nothing is Infinity.
  console.table(
    tables.map(({ table, filter, server, engine, subscriptions, divergence }) => ({
      table,
      filter,
      server: server.count ?? '—',
      engine: engine.count ?? '—',
      subs: subscriptions.length,
      'sub.cached.min':
        subscriptions.length > 0 ? Math.min(...subscriptions.map(({ cachedRowCount }) => cachedRowCount)) : '—',
      divergence: divergence || 'ok',
    })),
  )
  console.groupEnd()
  console.log('full report:', report)
  return report
}

function headline({ fatal, error, warn, info }: DoctorReport['summary']): string {
  return fatal + error === 0
    ? `zenqo-doctor: ✓ no fatal/error findings (${warn} warn, ${info} info)`
    : `zenqo-doctor: ${fatal} fatal · ${error} error · ${warn} warn · ${info} info`
}

export function headlineCss(summary: DoctorReport['summary']): string {
  // SEVERITIES runs from worst to best, so the first one with a count decides: 0 fatal, 2 error
  // and 5 warn give the colour of 'error'.
  const worst = SEVERITIES.find(severity => summary[severity] > 0)
  const background = (worst && COLORS[worst]) ?? FINE
  return `background:${background};color:white;font-weight:bold;padding:2px 6px;border-radius:3px`
}
