const HOUR_MS = 3_600_000

/** The times to which a wake can be moved, on the device's clock. */
export function moveTargets(now: Date) {
  const morningIn = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 9)
  return [
    { key: 'hour', label: 'In 1 hour', at: new Date(now.getTime() + HOUR_MS) },
    { key: 'tomorrow', label: 'Tomorrow 9:00', at: morningIn(1) },
    { key: 'monday', label: 'Monday 9:00', at: morningIn((8 - now.getDay()) % 7 || 7) },
  ]
}
