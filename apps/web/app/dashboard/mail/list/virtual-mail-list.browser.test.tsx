import type { RecoveryDraft } from '@zenqo/contracts/mail/recovery-drafts.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { setAccountScope } from '../../connections/account-scope.ts'
import { LocalRouterProvider } from '../../navigation/router-provider.tsx'
import { NeedsYouHeader } from '../split/needs-you-drafts.tsx'
import { VirtualMailList, type VirtualMailListProps } from './virtual-mail-list.tsx'

const ROW = { subtitle: '', insight: '', timestamp: '', actions: [], onOpen() {} }
const describeRow = ({ id }: { id: string }) => ({ ...ROW, id, title: id })
const window = { offset: 0, hasMore: false, loading: false, error: null, loadedAt: null, setStart() {}, loadMore() {} }
const list = (ids: string[], header?: VirtualMailListProps<unknown>['header']) => (
  <div style={{ height: 400 }}>
    <VirtualMailList
      listKey="archive"
      rows={ids.map(id => ({ id }))}
      window={{ ...window, total: ids.length }}
      describeRow={describeRow}
      {...(header && { header })}
    />
  </div>
)
const shown = () =>
  [...document.querySelectorAll<HTMLElement>('[data-inbox-row-id]')].map(row => row.dataset['inboxRowId'])

test('a mail that arrives moves no row while the pointer is on its way to one, and an archived row goes at once', async () => {
  const show = render(list(['Ann', 'Bob', 'Cem']))
  await page.getByText('Bob').hover()
  show(list(['Zoe', 'Ann', 'Bob', 'Cem']))
  expect(shown()).toEqual(['Ann', 'Bob', 'Cem'])
  show(list(['Zoe', 'Ann', 'Cem']))
  expect(shown()).toEqual(['Ann', 'Cem'])
  await expect.poll(shown, { timeout: 8000 }).toEqual(['Zoe', 'Ann', 'Cem'])
})

test('a mail that leaves the list loses its tick, and has none when Undo brings it back', async () => {
  const show = render(list(['Ann', 'Bob', 'Cem']))
  const checkbox = (name: string) => page.getByRole('checkbox', { name: `Select ${name}:` })
  await checkbox('Ann').click()
  await checkbox('Bob').click()
  show(list(['Bob', 'Cem']))
  await expect.element(page.getByText('1 selected')).toBeVisible()
  show(list(['Ann', 'Bob', 'Cem']))
  await expect.element(checkbox('Ann')).not.toBeChecked()
  await expect.element(checkbox('Bob')).toBeChecked()
})

test('drafts that arrive or are sent move no mail while the pointer is on its way to one', async () => {
  const draftOf = (id: string): RecoveryDraft => ({
    instructionId: id,
    itemId: id,
    draftId: id,
    draft: {
      version: 1,
      kind: 'outbound_draft',
      draftId: id,
      revision: 0,
      channel: 'email',
      mode: 'new',
      recipients: { to: [], cc: [], bcc: [] },
      body: '',
      status: 'draft',
      capabilities: [],
    },
    title: id,
    needsReview: [],
    createdAt: new Date().toISOString(),
  })
  const view = (...ids: string[]) =>
    list(['Ann', 'Bob'], isHeld => (
      <NeedsYouHeader drafts={ids.map(draftOf)} status="fresh" retry={() => {}} openDraft={() => {}} isHeld={isHeld} />
    ))
  const show = render(view('sent'))
  await page.getByText('Bob').hover()
  show(view('new', 'newer'))
  expect(shown()).toEqual(['recovery:sent:sent', 'Ann', 'Bob'])
  expect(document.querySelector('[data-inbox-row-id="recovery:sent:sent"]')).toHaveProperty('inert', true)
  await expect.poll(shown, { timeout: 8000 }).toEqual(['recovery:new:new', 'recovery:newer:newer', 'Ann', 'Bob'])
})

test('the list of all accounts is where it was after a look at one account’s', async () => {
  const all = Array.from({ length: 60 }, (_, index) => `Mail ${index}`)
  const view = (ids: string[]) => <LocalRouterProvider>{list(ids)}</LocalRouterProvider>
  const show = render(view(all))
  const scroller = () => page.getByRole('list', { name: 'Messages' }).element().parentElement!
  scroller().scrollTop = 920
  await expect.poll(shown).toContain('Mail 25')
  // The list moves by some pixels as its rows are measured.
  const { scrollTop } = scroller()

  setAccountScope(crypto.randomUUID())
  show(view(['Mail 50']))
  await expect.poll(shown).toEqual(['Mail 50'])
  setAccountScope(null)
  show(view(all))
  await expect.poll(() => scroller().scrollTop).toBe(scrollTop)
})
