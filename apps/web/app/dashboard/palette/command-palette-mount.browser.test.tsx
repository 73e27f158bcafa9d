/*
 * Types into a real browser page before the palette's code has loaded, to check that keystrokes
 * end up in the field they were meant for.
 */
import { createTestDashboard } from '@zenqo/hooks/testing/create-test-dashboard.tsx'
import { COLD } from '@zenqo/local-db/window/local-db-value.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { AppStartup, useAppStartup } from '../../window/startup-session.tsx'
import { LocalRouterProvider } from '../navigation/router-provider.tsx'
import { CommandPaletteMount } from './command-palette-mount.tsx'

const ACCOUNT = { userId: '11111111-1111-4111-8111-111111111111', workspaceId: '22222222-2222-4222-8222-222222222222' }
const { Dashboard } = createTestDashboard(ACCOUNT, COLD)

/** The first screen is there when it is clicked. */
const FirstScreen = () => <button type="button" onClick={useAppStartup()?.reveal} />

test('what is typed before the first screen is there reaches the palette, unless that was closed again', async () => {
  render(
    <AppStartup>
      <LocalRouterProvider>
        <Dashboard>
          <textarea autoFocus />
          <FirstScreen />
          <CommandPaletteMount workspaceId={ACCOUNT.workspaceId} />
        </Dashboard>
      </LocalRouterProvider>
    </AppStartup>,
  )
  // With Control held, the first k opens the palette and the second closes it, so "ann" belongs to
  // the textarea. The next k opens it again, and "hen" has to wait for the palette.
  await userEvent.keyboard('{Control>}kk{/Control}ann{Control>}k{/Control}hen')
  // A click from script fires the handler without moving the focus, so "rik" can follow "hen" into
  // the palette.
  document.querySelector('button')!.click()
  await userEvent.keyboard('rik')
  await expect.element(page.getByRole('combobox')).toHaveValue('henrik')
  expect(document.querySelector('textarea')!.value).toBe('ann')
})
