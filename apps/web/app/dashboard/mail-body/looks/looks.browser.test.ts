import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { expect, test, vi } from 'vitest'
import { READING_CSP } from '../sanitizing/policies.ts'
import { createIdlePreparation, type WhenIdle } from './idle-preparation.ts'
import { createLookMemory } from './look-memory.ts'
import { createReadyCache } from './ready-cache.ts'

const PROSE = 'A sentence that is long enough to be the text of a mail.'
const mail = (html: string) => ({ html, text: null })

function setUp(time: Time = createFakeTime()) {
  const memory = createLookMemory(null, time)
  return { memory, cache: createReadyCache(memory, time) }
}

test.each([
  ['text', `<p>${PROSE} <a href="https://a.example">Link</a></p>`],
  ['text', `<p style="font-family: Arial; color: #222">${PROSE}</p><img src="https://a.example/i" width="100">`],
  ['text', `<p>${PROSE}</p><blockquote style="margin: 0 60px">${PROSE.repeat(5)}</blockquote>`],
  ['light', `<h1>A large headline</h1>${PROSE}`],
  ['light', `<div style="background: #eef; height: 40px">${PROSE}</div>`],
  ['light', `${PROSE}<a href="#" style="display: inline-block; padding: 8px 30px; background: teal">Go</a>`],
  ['light', '<img src="https://a.example/i">'],
  ['light', `<table width="600"><tr><td>${PROSE}</table>`],
  ['light', `<table><tr><td><table><tr><td>${PROSE}</table></table>`],
  ['light', `<div style="width: 500px; margin: auto">${PROSE}</div>`],
  ['adaptive', `<style>@media (prefers-color-scheme: dark) { p { color: white } }</style><p>${PROSE}</p>`],
])('the look is %s for %s', (look, html) => {
  const { cache, memory } = setUp()
  const painted = cache.readyMail(mail(html), 'dark', 'auto', false, document)
  expect([painted.mode, memory.rememberedMailLook(mail(html), 'dark')]).toEqual([look, look])
  expect(painted.document).toContain(READING_CSP)
  expect(document.querySelector('iframe')).toBeNull()
})

test('a decision that runs out of time shows the mail on white and isn’t remembered', () => {
  let now = 0
  const { cache, memory } = setUp({ ...systemTime, monotonic: () => (now += 1000) })
  const raw = mail('<p style="margin: 0">Line</p>'.repeat(200))
  expect(cache.readyMail(raw, 'dark', 'auto', false, document).mode).toBe('light')
  expect(memory.rememberedMailLook(raw, 'dark')).toBeUndefined()
})

test.each(['style=', '<', '<style>', '<style', 'a.b '])('a megabyte of %j doesn’t freeze the page', unit => {
  const startedAt = performance.now()
  setUp(systemTime).cache.readyMail(mail(`Hi ${unit.repeat(1e6 / unit.length)}`), 'dark', 'auto', false, document)
  // A quadratic scan takes minutes.
  expect(performance.now() - startedAt).toBeLessThan(20_000)
})

test('looks are saved once a second, bounded, and restored over an unreadable record', async () => {
  const time = createFakeTime()
  let stored = '{broken'
  const storage = { getItem: () => stored, setItem: vi.fn((_: string, value: string) => (stored = value)) }
  const memory = createLookMemory(storage, time)
  for (let index = 0; index <= 400; index++) memory.rememberMailLook(mail(`${index}`), 'dark', 'light')
  await time.advance(1000)
  expect(storage.setItem).toHaveBeenCalledOnce()
  const restored = createLookMemory(storage, time)
  expect(['0', '1'].map(html => restored.rememberedMailLook(mail(html), 'dark'))).toEqual([undefined, 'light'])
})

test('idle preparation finishes its mail when the queue is replaced, and removes its frame when stopped', () => {
  const { cache } = setUp()
  const slices: Parameters<WhenIdle>[0][] = []
  const idle = createIdlePreparation(cache, run => slices.push(run))
  const runSteps = (steps: number) => slices.shift()?.({ timeRemaining: () => (steps-- > 0 ? 10 : 0) })
  const long = (name: string) => mail(`<p style="margin: 0">${name}</p>`.repeat(200))
  const isReady = (name: string) => cache.peekReadyMail(long(name), 'dark', 'auto', false) !== null

  idle.prepareMailsWhenIdle([long('a'), long('b')], 'dark', document)
  runSteps(1)
  idle.prepareMailsWhenIdle([long('c')], 'dark', document)
  runSteps(Infinity)
  expect(['a', 'b', 'c'].map(isReady)).toEqual([true, false, true])

  idle.prepareMailsWhenIdle([long('d')], 'dark', document)
  runSteps(3)
  expect(document.querySelector('iframe')).not.toBeNull()
  idle.stopPreparingMails()
  expect(document.querySelector('iframe')).toBeNull()
})
