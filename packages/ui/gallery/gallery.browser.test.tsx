import axe from 'axe-core'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from '../src/testing/render.ts'
import { catalogue } from './catalogue.ts'
import { Gallery } from './gallery.tsx'

const CONTROLS = 'a[href], button, input, textarea, select, [tabindex]'

test('Every component tells assistive technology its name and role', async () => {
  render(<Gallery entries={catalogue} />)
  expect(await accessibilityFaults()).toEqual([])
})

test.each(['Person', 'Delete group', 'Open popover', 'Time zone: Europe/Zurich'])(
  'So does what "%s" opens',
  async name => {
    render(<Gallery entries={catalogue.filter(entry => /Layers|Forms/.test(entry.group))} />)
    await userEvent.click(page.getByRole('button', { name, exact: true }))
    await expect.poll(() => document.querySelector('.zenqo-motion-fade')?.getAnimations().length).toBe(0)
    expect(await accessibilityFaults()).toEqual([])
  },
)

test('The Tab key reaches every control, and shows where it is', async () => {
  // The long list has ten thousand rows with controls of their own.
  render(<Gallery entries={catalogue.filter(entry => entry.id !== 'lists/virtual-list')} />)
  const expected = [...document.querySelectorAll<HTMLElement>(CONTROLS)].filter(isTabStop)
  expect(expected.length).toBeGreaterThan(catalogue.length)

  const reached = new Set<EventTarget | null>()
  const unseen: string[] = []
  document.addEventListener('focusin', ({ target }) => {
    reached.add(target)
    if (target instanceof Element && !showsFocus(target)) unseen.push(start(target))
  })
  for (let before = -1; reached.size > before;) {
    before = reached.size
    await userEvent.keyboard('{Tab}'.repeat(50))
  }
  expect(unseen).toEqual([])
  expect(expected.filter(control => !reached.has(control)).map(start)).toEqual([])
})

test('Every class in the gallery has a rule', () => {
  render(<Gallery entries={catalogue} />)
  const rules = [...document.styleSheets].flatMap(sheet => [...sheet.cssRules]).map(rule => rule.cssText)
  const names = rules.join('\n').matchAll(/\.((?:\\.|[\w-])+)/g)
  const ruled = new Set([...names].map(([, name]) => name?.replaceAll(/\\(.)/g, '$1')))
  const used = new Set([...document.querySelectorAll('[class]')].flatMap(element => [...element.classList]))
  expect([...used].filter(name => !ruled.has(name))).toEqual([])
})

/** What is wrong with the page's names and roles. The colours are given, so their contrast is only told. */
async function accessibilityFaults() {
  // The ends of an open layer catch the focus only to send it back in.
  const context = { include: document.body, exclude: '[data-base-ui-focus-guard]' }
  const { violations } = await axe.run(context, {
    resultTypes: ['violations'],
    // An open menu lies beside the page's landmarks, not in them.
    rules: { region: { enabled: false } },
  })
  const texts = violations.find(({ id }) => id === 'color-contrast')?.nodes.length ?? 0
  if (texts > 0) console.info(`${texts} texts have little contrast.`)
  return violations
    .filter(({ id }) => id !== 'color-contrast')
    .map(({ id, nodes }) => ({ id, nodes: nodes.map(node => node.html) }))
}

const start = (element: Element) => element.outerHTML.slice(0, 200)

const isTabStop = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.matches(':disabled, [aria-hidden="true"]') && element.checkVisibility()

/** Fields show the focus in their border, everything else in an outline. */
const showsFocus = (element: Element) =>
  element.matches('input, textarea, [role="textbox"]') || getComputedStyle(element).outlineStyle !== 'none'
