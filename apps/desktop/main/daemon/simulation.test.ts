import { createHash } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { createChance } from './testing/simulation/chance.ts'
import { simulate } from './testing/simulation/simulate.ts'

// With ROUNDS it goes through that many whole weeks; FIRST names the one to begin with, such as one that has failed.
// In round 63 LinkedIn first cuts off its page, which the device once loaded without end, and later refuses everything.
const { ROUNDS, FIRST = '63' } = process.env
const HOURS = ROUNDS ? 7 * 24 : 6

test('whatever server, LinkedIn, clock and user do, the account is read within its limits, and reading goes on', async () => {
  // Hashes that are ready at once, and the same chance each time, let a round that fails be repeated.
  vi.spyOn(crypto.subtle, 'digest').mockImplementation(async (_, data) => {
    const digest = createHash('sha256').update(new Uint8Array(data as ArrayBuffer))
    return new Uint8Array(digest.digest()).buffer
  })
  for (let round = Number(FIRST); round < Number(FIRST) + Number(ROUNDS ?? 1); round++) {
    vi.spyOn(Math, 'random').mockImplementation(createChance(-round).next)
    const { faults, events } = await simulate(round, HOURS)
    expect(faults, `round ${round}:\n${events.join('\n')}`).toEqual([])
  }
}, 3_600_000)
