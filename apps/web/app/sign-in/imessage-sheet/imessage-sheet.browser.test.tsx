/*
 * Drives the sheet in a real browser against a stubbed API: on the desktop from the number to the
 * finished link, on the phone up to the code. The helper show renders the sheet in an open dialog
 * and returns the mocks that the tests check.
 */
import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { NumberAnswer, VerifyAnswer } from '../phone-flow/sign-in-answers.ts'
import type { SignInApi } from '../phone-flow/sign-in-api.ts'
import { IMessageSheet } from './imessage-sheet.tsx'

/**
 * The count comes back in the alert as "2 tries left."
 */
const wrong: VerifyAnswer = { kind: 'error', error: { code: 'wrong_code', attemptsLeft: 2 } }
const linked: VerifyAnswer = { kind: 'ok', next: 'in', nonce: null, inviteState: 'in', textQiro: null }

/**
 * The empty answer is a cast placeholder, so a test that submits a number has to pass a real one.
 */
function show(
  variant: 'desktop' | 'phone',
  { initialPhone = null as string | null, answer = {} as NumberAnswer } = {},
) {
  const api: SignInApi = {
    // Linking uses addNumber and verifyAddNumber. The two calls for signing in reject, so a flow
    // that took them by mistake could not finish.
    startNumber: () => Promise.reject(new Error('nobody signs in here')),
    addNumber: vi.fn(async () => answer),
    // Reports the text as received at the first poll, so the test needs no phone to get past the
    // scan.
    pollClaim: async () => true,
    verify: () => Promise.reject(new Error('nobody signs in here')),
    verifyAddNumber: vi.fn(async (_, code) => (code === '123456' ? linked : wrong)),
    readState: async () => null,
  }
  const onLinked = vi.fn()
  const openMessages = vi.fn()
  const onClose = vi.fn()
  render(
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <IMessageSheet {...{ variant, initialPhone, onLinked, api, openMessages }} />
      </DialogContent>
    </Dialog>,
  )
  return { api, onLinked, openMessages, onClose }
}

test('by keyboard alone, a number gets its country, is scanned, confirmed and linked', async () => {
  const answer: NumberAnswer = { kind: 'text_qiro', claimId: 'c', smsUrl: 'sms:1' }
  const { api, onLinked, onClose } = show('desktop', { answer })
  const field = page.getByLabelText('iMessage number')
  await page.getByRole('button', { name: 'Country' }).click()
  await userEvent.keyboard('{Escape}')
  await expect.element(field).toHaveFocus()
  // Escape has to close the country list alone. Had the key reached the dialog as well, onClose
  // would have been called.
  expect(onClose).not.toHaveBeenCalled()

  // Steps back from the field to the country button and opens it.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}')
  await expect.element(page.getByPlaceholder('Search country or code')).toHaveFocus()
  // Choosing France has to return the focus to the field, or the digits would go nowhere. The
  // national 06 12 34 56 78 is then sent as +33 6 12 34 56 78, without its leading zero.
  await userEvent.keyboard('franc{Enter}06 12 34 56 78{Enter}')
  await expect.element(page.getByRole('img', { name: 'Code to scan with your iPhone' })).toBeVisible()
  expect(api.addNumber).toHaveBeenCalledWith('+33 6 12 34 56 78', 'web')

  await expect.element(page.getByLabelText('Code')).toHaveFocus()
  // The digits here make 123450, and the stub accepts 123456 alone. No Enter follows: filling in
  // the code is enough to send it.
  await userEvent.keyboard('12345x0')
  await expect.element(page.getByRole('alert')).toHaveTextContent('2 tries left.')
  await expect.element(page.getByLabelText('Code')).toHaveFocus()
  // Typed without deleting anything, so the field has to take a fresh code after a wrong one.
  await userEvent.keyboard('123456')
  await vi.waitFor(() => expect(onLinked).toHaveBeenCalledOnce())
})

test('on the phone itself a linked number is there at once, and Messages opens', async () => {
  const answer: NumberAnswer = { kind: 'text_qiro', claimId: 'c', smsUrl: 'sms:1' }
  const { openMessages } = show('phone', { initialPhone: '+44 7400 123456', answer })
  // The country code has gone from the field: +44 7400 123456 leaves 7400123456.
  await expect.element(page.getByLabelText('iMessage number')).toHaveValue('7400123456')
  await page.getByRole('button', { name: 'Text Qiro' }).click()
  await expect.element(page.getByLabelText('Code')).toHaveFocus()
  expect(openMessages).toHaveBeenCalledWith('sms:1')
})
