import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { HOME_HREF } from '../../navigation/addresses.ts'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { Link } from '../../navigation/link.tsx'

const COPY = { title: 'Page not found', home: 'Go to Home' }

export function MissingRoute() {
  usePrimaryViewReady(true, 'error')
  return (
    <div role="status" className="size-full">
      <EmptyState
        variant="action"
        title={COPY.title}
        action={
          <Button asChild variant="secondary">
            <Link href={HOME_HREF}>{COPY.home}</Link>
          </Button>
        }
      />
    </div>
  )
}
