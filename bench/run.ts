import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Measurement, Result } from './measurement.ts'

const MEASUREMENTS = join(import.meta.dirname, 'measurements')
const RESULTS = join(import.meta.dirname, 'results.json')

const measurements = await loadMeasurements()
const names = process.argv.slice(2)
const chosen = names.length > 0 ? measurements.filter(({ name }) => names.includes(name)) : measurements
if (chosen.length < names.length) {
  console.error(`The measurements are: ${measurements.map(({ name }) => name).join(', ')}`)
  process.exit(1)
}

// One after another, so that none disturbs the next.
for (const measurement of chosen) {
  try {
    const result = await take(measurement)
    console.log(describe(result))
    save(result)
    if (!result.holds) process.exitCode = 1
  } catch (error) {
    console.error(`✗ ${measurement.name} could not be measured:`, error)
    process.exitCode = 1
  }
}
process.exit()

async function loadMeasurements(): Promise<Measurement[]> {
  const loaded = readdirSync(MEASUREMENTS).map(async (file): Promise<Measurement[]> => {
    try {
      const { default: measurements } = await import(pathToFileURL(join(MEASUREMENTS, file)).href)
      return [measurements].flat()
    } catch (error) {
      // The others can be measured all the same.
      console.error(`✗ ${file} cannot be loaded:`, error)
      process.exitCode = 1
      return []
    }
  })
  return (await Promise.all(loaded)).flat()
}

async function take({ name, unit, limit, measure }: Measurement): Promise<Result> {
  const value = Number((await measure()).toPrecision(3))
  return { name, value, unit, limit, holds: value <= limit }
}

function describe({ name, value, unit, limit, holds }: Result) {
  return `${holds ? '✓' : '✗'} ${name.padEnd(40)} ${String(value).padStart(10)} ${unit.padEnd(8)} at most ${limit}`
}

/** Keeps the rows of what was not measured this time. */
function save(result: Result) {
  const earlier: Result[] = existsSync(RESULTS) ? JSON.parse(readFileSync(RESULTS, 'utf8')) : []
  const rows = measurements.flatMap(({ name }) =>
    name === result.name ? [result] : earlier.filter(row => row.name === name),
  )
  writeFileSync(RESULTS, `${JSON.stringify(rows, null, 2)}\n`)
}
