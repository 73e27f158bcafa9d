import { expect, test } from 'vitest'
import { editableNote } from '../notes/note-text.ts'
import { contactChannels, profileExperience, profileExperienceDates } from './about-rules.ts'
import { INITIAL_PROFILE_STATE, profileReducer, takeProfileLink } from './profile-state.ts'

const contact = { currentTitle: 'Lead', currentCompanyName: 'quay' }

test('the contact’s own role replaces the current one at that company, and keeps its start', () => {
  const board = { title: 'Adviser', companyName: 'Dock', isCurrent: true, startDate: '2021-13' }
  const job = { title: 'Engineer', companyName: 'Quay', isCurrent: true, startDate: '2021-03', description: 'Cables' }
  const roles = profileExperience(contact, [board, job])
  expect(roles).toEqual([{ title: 'Lead', companyName: 'quay', isCurrent: true, startDate: '2021-03' }, board])
  expect(roles.map(profileExperienceDates)).toEqual(['Mar 2021 · Present', '2021-13 · Present'])
})

test('past roles alone stay as they are, and a title alone makes a role', () => {
  const past = [{ title: 'Intern', companyName: 'Dock' }]
  expect(profileExperience(contact, past)).toEqual(past)
  expect(profileExperience({ ...contact, currentCompanyName: null }, [])).toEqual([{ title: 'Lead', isCurrent: true }])
})

test('a channel is listed once, whatever its letter case', () => {
  const typed = {
    workEmail: null,
    primaryEmail: 'Ann@quay.example',
    personalEmail: 'ann@quay.example',
    phoneNumber: '1',
  }
  const linked = ['1', '2', '2'].map(value => ({ channel: 'whatsapp', label: 'WhatsApp', value }))
  expect(contactChannels(typed, linked).map(row => `${row.label} ${row.value}`)).toEqual([
    'Email Ann@quay.example',
    'Mobile 1',
    'WhatsApp 2',
  ])
})

test('a link to a note wins over one to a meeting, and other parameters stay in the address', () => {
  const { link, rest } = takeProfileLink('?note=A&event=B&compose=mail')!
  expect(rest).toBe('?compose=mail')
  expect(profileReducer({ ...INITIAL_PROFILE_STATE, tab: 'about' }, { type: 'follow-link', link })).toEqual({
    ...INITIAL_PROFILE_STATE,
    highlight: { attribute: 'data-cmd-note-id', id: 'A' },
  })
  expect(takeProfileLink(rest)).toBeNull()
})

test('the editor gets only the mentions that still match the text', () => {
  const ann = { contactId: 'a', name: 'Ann', offset: 0, length: 4 }
  const mentions = [{ ...ann, offset: 9 }, ann, { ...ann, name: 'An', length: 3 }]
  expect(editableNote({ content: '', contentPlain: '@Ann and @Bob', mentions }).mentions).toEqual([ann])
})
