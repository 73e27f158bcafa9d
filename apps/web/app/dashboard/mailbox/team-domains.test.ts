/*
 * Checks how team and company domains are derived from addresses, and how typed domain lists are
 * split.
 */
import { expect, test } from 'vitest'
import { companyDomainOf, parseDomains, teamDomainFromAddress } from './team-domains.ts'

test.each([
  ['ann@Mail.Acme.com', 'acme.com'],
  ['ann@eu.acme.co.uk', 'acme.co.uk'],
  ['ann@acme.co.de', 'co.de'],
  ['ann@GMail.com', ''],
  ['ann@yahoo.co.uk', ''],
  ['@acme.com', ''],
])('the team domain of %s is %j', (address, domain) => {
  expect(teamDomainFromAddress(address)).toBe(domain)
})

test('nobody works at a free-mail service, and a company’s address keeps its whole domain', () => {
  expect(['ann@Mail.Port.example', 'ann@yahoo.com', null].map(companyDomainOf)).toEqual([
    'mail.port.example',
    null,
    null,
  ])
})

test('domains are split at commas, semicolons and spaces, and count once', () => {
  expect(parseDomains(' a.com, B.org;c.net  A.com,')).toEqual(['a.com', 'b.org', 'c.net'])
})
