import { hasWordFrom, lower, moment, thenById } from './matching.ts'
import type { Searched } from './search-index.ts'

export interface SearchedPerson {
  id: string
  name: string
  firstName: string
  email: string
  company: string
  title: string
  lastTouch: number
}

export const searchedPeople: Searched<SearchedPerson> = {
  table: 'contacts',
  columns: `full_name, first_name, primary_email, work_email, personal_email, current_company_name, current_title,
    last_touch_at, is_archived OR is_self AS is_hidden`,
  read: row =>
    row['is_hidden']
      ? null
      : {
          id: String(row['id']),
          name: lower(row, 'full_name'),
          firstName: lower(row, 'first_name'),
          email:
            ['primary_email', 'work_email', 'personal_email'].map(column => lower(row, column).trim()).find(Boolean) ??
            '',
          company: lower(row, 'current_company_name'),
          title: lower(row, 'current_title'),
          lastTouch: moment(row, 'last_touch_at'),
        },
  texts: person => [person.name, person.firstName, person.email, person.company, person.title],
  rules: query => [
    [1, person => person.name === query],
    [0.95, person => person.name.startsWith(query)],
    [0.9, person => person.firstName.startsWith(query)],
    [0.85, person => person.email.startsWith(query)],
    [0.8, person => hasWordFrom(person.name, query)],
    [0.7, person => person.company.startsWith(query)],
    [0.65, person => person.title.startsWith(query)],
    [0.5, person => person.name.includes(query)],
    [0.4, person => person.company.includes(query)],
    [0.35, person => person.title.includes(query)],
    [0.3, person => person.email.includes(query)],
    [0.25, person => person.firstName.includes(query)],
  ],
  compare: (a, b) => thenById(b.lastTouch - a.lastTouch, a, b),
}
