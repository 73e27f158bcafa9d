/*
 * Shows times in several modes and the recency of past contacts.
 */
import { RecencyCell } from '../../../src/time/recency-cell.tsx'
import { Time } from '../../../src/time/time.tsx'
import { Row, Stack } from '../../layout.tsx'

const MODES = ['relative', 'relativeLong', 'timeline', 'message', 'date', 'dateLong', 'messageLong'] as const
/**
 * Noon UTC on 10 March 2026, as months count from 0. With this passed as nowMs, the table doesn't
 * depend on the day it is viewed.
 */
const NOW = Date.UTC(2026, 2, 10, 12)
const DAY_MS = 86_400_000
/**
 * RecencyCell is given no present time, so its dates count back from the real clock, read once so
 * that a new render gives the same dates.
 */
const LOADED_AT = Date.now()

/**
 * The columns are days before NOW: 0.01 is 14.4 minutes and 0.2 is 4.8 hours.
 */
export const Modes = () => (
  <Stack>
    {MODES.map(mode => (
      <p key={mode} className="flex gap-4">
        <span className="w-28 shrink-0 text-ink-3">{mode}</span>
        {[0.01, 0.2, 3, 100, 500].map(days => (
          <Time key={days} iso={NOW - days * DAY_MS} nowMs={NOW} tz="Europe/Paris" mode={mode} className="w-32" />
        ))}
      </p>
    ))}
  </Stack>
)

export const Recency = () => (
  <Row>
    {[3, 45, 200].map(days => (
      <RecencyCell key={days} lastTouchAt={new Date(LOADED_AT - days * DAY_MS)} />
    ))}
    <RecencyCell lastTouchAt={null} />
  </Row>
)
