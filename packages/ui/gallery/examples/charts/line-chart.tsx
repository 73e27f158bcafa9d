/*
 * Draws one series of monthly points whole, as its last two and as its last one.
 */
import { LineChart } from '../../../src/charts/line-chart.tsx'

/**
 * The index gives the month: 0 becomes 2025-01-12 and 11 becomes 2025-12-12.
 */
const HEADCOUNT = [1180, 1204, 1260, 1251, 1302, 1340, 1333, 1391, 1420, 1468, 1502, 1544].map((value, month) => ({
  on: `2025-${String(month + 1).padStart(2, '0')}-12`,
  value,
}))

export const OneYear = () => (
  <div className="max-w-md">
    <LineChart label="Headcount" points={HEADCOUNT} />
  </div>
)

/**
 * Two points 30 days apart, on a domain of 180 days.
 */
export const ShortHistory = () => (
  <div className="max-w-md">
    <LineChart label="Headcount since November" points={HEADCOUNT.slice(-2)} domainDays={180} />
  </div>
)

export const OnePoint = () => (
  <div className="max-w-md">
    <LineChart label="Headcount today" points={HEADCOUNT.slice(-1)} />
  </div>
)
