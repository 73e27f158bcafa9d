import { expect, test } from 'vitest'
import { PanelContentUpdate, PanelEmailRequest } from './entries.ts'
import { PanelResolveRequest } from './people.ts'

const id = '6f1f64a4-3c58-4e0f-9c1e-2a4b9d3a7c11'

test('a panel asks for something it can name', () => {
  expect(PanelResolveRequest.parse({ companyLinkedinIds: ['0042'] })).toEqual({
    publicIds: [],
    companySlugs: [],
    companyLinkedinIds: ['0042'],
  })
  expect(PanelResolveRequest.safeParse({}).error?.issues[0]?.message).toBe(
    'publicIds, companySlugs or companyLinkedinIds is required',
  )
  for (const wrong of ['a/b', 'a b', 'a#b', 'a?b', '']) {
    expect(PanelResolveRequest.safeParse({ publicIds: [wrong] }).success).toBe(false)
  }
})

test('what a user writes is trimmed before it is measured', () => {
  expect(PanelContentUpdate.safeParse({ id, content: '  \n ' }).success).toBe(false)
  expect(PanelContentUpdate.parse({ id, content: ` ${'x'.repeat(20_000)} ` }).content).toHaveLength(20_000)
  const mail = { id, subject: 'Hello', body: 'Hi', address: ' Ada@Example.COM ' }
  expect(PanelEmailRequest.parse(mail).address).toBe('ada@example.com')
})
