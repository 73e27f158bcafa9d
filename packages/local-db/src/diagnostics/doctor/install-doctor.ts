import { getRegistry } from '../doctor-registry.ts'
import { isDebugEnabled } from '../is-debug-enabled.ts'
import type { DoctorReport } from './run-doctor.ts'

declare global {
  /** Examines the local data; call it in the page's console. */
  var __zenqo_doctor: (() => Promise<DoctorReport>) | undefined
}

const BADGE = 'background:#065f46;color:white;font-weight:bold;padding:2px 6px;border-radius:3px'

/** Puts the doctor into the page of a build for diagnosis, and keeps it out of any other. */
export function installDoctor() {
  if (!isDebugEnabled()) {
    Reflect.deleteProperty(globalThis, '__zenqo_doctor')
    getRegistry().localDb = null
    return
  }
  if (globalThis.__zenqo_doctor) return
  globalThis.__zenqo_doctor = examine
  const styles = [BADGE, '', 'font-family:monospace;font-weight:bold', '']
  console.log('%czenqo-doctor%c loaded — run %c__zenqo_doctor()%c to probe the stack.', ...styles)
}

/** It and the tables' declarations come when they are needed. */
async function examine(): Promise<DoctorReport> {
  const [{ runDoctor }, { renderReport }, { fetchSnapshot, stampHorizonLag }] = await Promise.all([
    import('./run-doctor.ts'),
    import('./render-report.ts'),
    import('./server-snapshot.ts'),
  ])
  await stampHorizonLag()
  return renderReport(await runDoctor({ fetchSnapshot }))
}
