/*
 * Checks the segmented control in a real browser: which option keys and clicks report, where the
 * focus goes, and whether the capsule covers the chosen pill. The first test never feeds a choice
 * back, so its value stays "One" throughout.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { PanelRowControls } from '../panels/panel-row-controls.tsx'
import { render } from '../testing/render.ts'
import { SegmentedControl } from './segmented-control.tsx'

const OPTIONS = ['One', 'Two', 'A much longer third'].map(label => ({ id: label, label }))
const radio = (name: string) => page.getByRole('radio', { name })

test('Keys move the choice and the focus around, a click changes it only to another option', async () => {
  const onChange = vi.fn()
  render(<SegmentedControl ariaLabel="Count" options={OPTIONS} value="One" onChange={onChange} />)
  await userEvent.tab()
  await expect.element(radio('One')).toHaveFocus()
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(radio('A much longer third')).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}{End}{Home}')
  await expect.element(radio('One')).toHaveFocus()
  await userEvent.click(radio('One'))
  await userEvent.click(radio('Two'))
  // Left wraps from the first option to the last, Down wraps back, then End and Home follow. The
  // click on "One" adds nothing because that is still the value.
  expect(onChange.mock.calls.flat()).toEqual(['A much longer third', 'One', 'A much longer third', 'One', 'Two'])
})

test('The capsule lies behind the chosen pill, also when the pills wrap', async () => {
  // The largest gap in pixels between capsule and pill over position and size, so one side out of
  // place is enough to fail.
  const distance = (name: string) => {
    const capsule = document.querySelector('[data-pill-capsule]')!.getBoundingClientRect()
    const pill = radio(name).element().getBoundingClientRect()
    return Math.max(...(['x', 'y', 'width', 'height'] as const).map(side => Math.abs(capsule[side] - pill[side])))
  }

  const show = render(control('Two', 600))
  expect(distance('Two')).toBeLessThan(1)
  // The panel's row makes the pills compact, which is 32 pixels high.
  expect(radio('Two').element().clientHeight).toBe(32)
  show(control('A much longer third', 200))
  // Polled, because the capsule slides to its new place over 200 ms.
  await expect.poll(() => distance('A much longer third')).toBeLessThan(1)
  // An unknown value puts the capsule and the tab stop on the first pill.
  show(control('unknown', 200))
  await expect.poll(() => distance('One')).toBeLessThan(1)
  await userEvent.tab()
  await expect.element(radio('One')).toHaveFocus()
})

const control = (value: string, width: number) => (
  <PanelRowControls>
    <div style={{ width }}>
      <SegmentedControl variant="pills" ariaLabel="Count" options={OPTIONS} value={value} onChange={() => {}} />
    </div>
  </PanelRowControls>
)
