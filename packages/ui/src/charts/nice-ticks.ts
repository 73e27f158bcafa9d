const STEPS = [1, 2, 2.5, 5, 10]

/** Round whole numbers that span the values from `min` to `max`, rising; always two at least. */
export function niceTicks(min: number, max: number): number[] {
  const span = Math.max(max - min, Math.abs(max) * 0.1, 1)
  const raw = span / 2
  const power = 10 ** Math.floor(Math.log10(raw))
  const step = power * (STEPS.find(factor => power * factor >= raw) ?? 10)
  const low = Math.floor(min / step) * step
  const high = Math.max(Math.ceil(max / step) * step, low + step)

  const ticks: number[] = []
  for (let tick = low; tick <= high + step / 1000; tick += step) ticks.push(Math.round(tick))
  return ticks
}
