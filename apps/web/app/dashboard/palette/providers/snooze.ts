import { detectTemporals } from '../../times/detect-temporals.ts'
import { buildMailQuickTimes, buildQuickTimes, fmtDayTime } from '../../times/quick-times.ts'
import type { PaletteCommand, PaletteProvider } from '../intents/command-intent.ts'

const DETECTED_GROUP = 'Detected time'
const QUICK_GROUP = 'Quick times'
const MAX_DETECTED = 3
/** "8", "7.30" */
const LONE_HOUR = /^\d\d?(?:[.:]?[0-5]\d)?$/

/** Offers times: those that stand in what was typed, and those that people often choose. */
export const snoozeProvider: PaletteProvider = {
  id: 'snooze',
  label: QUICK_GROUP,
  priority: 50,
  modes: ['snooze'],
  async query(text, { selection, timezone }, signal) {
    const now = new Date()
    const query = text.trim()
    const detected = query ? await findTimes(query, now, timezone) : []
    if (signal.aborted) return []
    const quickTimes = selection?.meta?.['mailSnooze']
      ? buildMailQuickTimes(now, timezone)
      : buildQuickTimes(now, timezone)
    const common = { providerId: 'snooze', icon: 'Clock' }
    /** What was typed is the remark, without the time that is chosen: "tomorrow" would soon be wrong there. */
    function intentFor(until: Date, { offset, length } = detected[0]?.raw ?? { offset: 0, length: 0 }) {
      const remark = `${query.slice(0, offset)} ${query.slice(offset + length)}`.replace(/\s+/g, ' ').trim()
      return { kind: 'snooze-select' as const, until, ...(remark && { contextText: remark }) }
    }
    return [
      ...detected.map(({ at, label, raw }, place): PaletteCommand => ({
        ...common,
        id: `snooze:detected:${place}`,
        title: label,
        subtitle: `Matched "${raw.text}"`,
        group: DETECTED_GROUP,
        score: 0.99 - place * 0.01,
        hint: fmtDayTime(at, now, timezone),
        intent: intentFor(at, raw),
      })),
      ...quickTimes.map(({ id, label, hint, at }, place): PaletteCommand => ({
        ...common,
        id,
        title: label,
        group: QUICK_GROUP,
        score: 0.6 - place * 0.05,
        hint,
        intent: intentFor(at),
      })),
    ]
  },
}

async function findTimes(query: string, now: Date, tz: string) {
  const text = LONE_HOUR.test(query) ? `at ${query}` : query
  const found = await detectTemporals(text, { now, tz, language: navigator.language })
  return found
    .flatMap(time => (time.surfaceHints.snoozeable && time.at ? [{ ...time, at: time.at }] : []))
    .slice(0, MAX_DETECTED)
}
