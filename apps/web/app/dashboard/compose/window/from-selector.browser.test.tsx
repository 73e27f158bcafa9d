import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { ComposeMenu } from '../footer/compose-menu.tsx'
import type { ComposeCore } from '../core/use-compose-core.ts'
import { ComposeFrom } from './from-selector.tsx'

function Row() {
  const [selectedAccountId, setSelectedAccountId] = useState('removed')
  const [menu, onMenu] = useState<ComposeMenu>(null)
  const core = {
    connections: [{ id: 'kept', provider: 'gmail', email: 'robin@tides.example', isDefault: true }],
    selectedAccountId,
    setSelectedAccountId,
    setChannel() {},
  } as unknown as ComposeCore
  return <ComposeFrom core={core} person={null} locked={false} menu={menu} onMenu={onMenu} />
}

test('a draft whose account was removed can take the only other one, and the focus stays', async () => {
  render(<Row />)
  await page.getByRole('button', { name: 'From Choose an account' }).click()
  await page.getByRole('menuitemradio', { name: 'robin@tides.example' }).click()
  await expect.element(page.getByRole('button', { name: 'From robin@tides.example' })).toHaveFocus()
})
