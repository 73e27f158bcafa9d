import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { CompanyField } from './company-field.tsx'

const COMPANIES = [
  { globalCompanyId: 'stack', name: 'Lumenstack' },
  { globalCompanyId: 'works', name: 'Lumenworks' },
]

function Form() {
  const [values, setValues] = useState({ currentCompanyName: '', currentCompanyGid: null as string | null })
  return (
    <>
      <CompanyField values={values} companies={COMPANIES} onChange={setValues} />
      <input aria-label="Role" />
      <output>{`${values.currentCompanyName}, ${values.currentCompanyGid}`}</output>
    </>
  )
}

test.each([
  { company: 'typed', keys: 'Lumen', result: 'Lumen, null' },
  { company: 'chosen', keys: 'Lumen{ArrowDown}{ArrowDown}{Enter}', result: 'Lumenworks, works' },
  { company: 'unlinked', keys: 'Lumen{ArrowDown}{Enter}{ArrowDown}{Enter}', result: 'Lumenstack, null' },
  { company: 'only looked at', keys: 'Lumen{ArrowDown}', result: 'Lumen, null' },
])('Tab leads from a company that was $company to the next field, and back', async ({ keys, result }) => {
  render(<Form />)
  await page.getByRole('textbox', { name: 'Company' }).click()
  await userEvent.keyboard(`${keys}{Tab}Head of talent`)
  await expect.element(page.getByRole('textbox', { name: 'Role' })).toHaveValue('Head of talent')
  await expect.element(page.getByRole('status')).toHaveTextContent(result)
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await expect.element(page.getByRole('textbox', { name: 'Company' })).toHaveFocus()
})
