import { useQuery } from '@tanstack/react-query'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { websiteUrl } from '../../../window/website.ts'
import { settingsHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'

const COPY = {
  checking: 'Checking installed version…',
  retry: 'Retry version check',
  privacy: 'Privacy',
  terms: 'Terms',
  licenses: 'Licenses',
}
const LINK = `rounded-sm transition-colors hover:text-ink-1 ${focusRing}`

export const AccountFooter = () => (
  <footer className="type-secondary mt-8 flex flex-wrap items-center justify-between gap-x-6 gap-y-2 px-1 text-ink-3">
    <InstalledAppInfo />
    <div className="flex gap-4">
      <a href={websiteUrl('/privacy')} target="_blank" rel="noreferrer" className={LINK}>
        {COPY.privacy}
      </a>
      <a href={websiteUrl('/terms')} target="_blank" rel="noreferrer" className={LINK}>
        {COPY.terms}
      </a>
      <Link href={settingsHref('account/licenses')} className={LINK}>
        {COPY.licenses}
      </Link>
    </div>
  </footer>
)

function InstalledAppInfo() {
  const { data, isFetching, refetch } = useQuery({
    queryKey: ['app-info'],
    queryFn: async () => (await globalThis.zenqoDesktop?.getAppInfo()) ?? null,
    retry: false,
  })
  if (data) return <p>{`${data.appName} · Version ${data.appVersion}`}</p>
  if (isFetching) return <p role="status">{COPY.checking}</p>
  return (
    <Button variant="secondary" size="sm" onClick={() => void refetch()}>
      {COPY.retry}
    </Button>
  )
}
