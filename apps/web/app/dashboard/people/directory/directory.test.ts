import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { COMPANY_DIRECTORY } from './companies.ts'
import { CONTACT_DIRECTORY } from './contacts.ts'
import type { Directory } from './use-directory-window.ts'

const OUTSIDER = { relationship_type: 'lead', data_source: 'discovery' }

let mirror: TestMirror
beforeAll(async () => {
  mirror = await openTestMirror()
  const quay = await addCompany('Quay', { contact_count: 9, logo_url: 'quay.svg' })
  const atQuay = { current_company_gid: quay, current_company_name: ' QUAY' }
  await mirror.insert('contacts', { full_name: 'Ann', ...atQuay, relationship_type: 'lead', data_source: 'manual' })
  await mirror.insert('contacts', {
    full_name: 'Bob',
    ...atQuay,
    current_company_name: 'Dock',
    last_touch_at: '2026-01-01',
  })
  await mirror.insert('contacts', { full_name: 'Cy', ...atQuay, last_touch_at: '2026-02-01' })
  await mirror.insert('contacts', { full_name: 'Di', ...atQuay })
  for (const hidden of [OUTSIDER, { is_archived: true }, { is_self: true }, { workspace_id: crypto.randomUUID() }]) {
    await mirror.insert('contacts', { full_name: 'Hidden', ...atQuay, ...hidden })
  }
  await addCompany('Empty')
  for (const company of [await addCompany('Leads only'), await addCompany('Watched', { is_watchlisted: true })]) {
    await mirror.insert('contacts', { full_name: 'Hidden', current_company_gid: company, ...OUTSIDER })
  }
})
afterAll(() => mirror.close())

async function addCompany(name: string, fields = {}) {
  const id = crypto.randomUUID()
  await mirror.insert('user_companies', { global_company_id: id, company_name: name, ...fields })
  return id
}
async function read<Item>({ query, toItem }: Directory<Item>) {
  return (await mirror.read(query.rows(query.from({ userId, workspaceId }), sql`LIMIT 120`))).map(toItem)
}

test('the network is listed by last touch, and a company of another name loses its link', async () => {
  expect(await read(CONTACT_DIRECTORY)).toMatchObject([
    { fullName: 'Cy', currentCompanyLogoUrl: 'quay.svg' },
    { fullName: 'Bob', currentCompanyName: 'Dock', currentCompanyGid: null, currentCompanyLogoUrl: null },
    { fullName: 'Ann' },
    { fullName: 'Di' },
  ])
})

test('companies count their live people, and one known only through leads is hidden unless watched', async () => {
  expect(await read(COMPANY_DIRECTORY)).toMatchObject([
    { name: 'Watched', contactCount: 0 },
    { name: 'Quay', contactCount: 4, people: [{ name: 'Cy' }, { name: 'Bob' }, { name: 'Ann' }] },
    { name: 'Empty', contactCount: 0, people: [] },
  ])
})
