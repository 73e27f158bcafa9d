import { BackPill, type BackPillProps } from '@zenqo/ui/buttons/back-pill.tsx'
import { HOME_HREF } from '../navigation/addresses.ts'
import { homeIsPreviousEntry } from '../navigation/map-address.ts'
import { useLocalRouter } from '../navigation/router.ts'

const HOME_BACK_LABEL = 'Home'

export interface HomeBackPillProps extends Pick<BackPillProps, 'variant' | 'className'> {
  /** Replaces the pill's own way back. */
  onBack?: (() => void) | undefined
}

export function HomeBackPill({ onBack, ...attributes }: HomeBackPillProps) {
  const backToHome = useBackToHome()
  return (
    <BackPill {...attributes} aria-label={`Back to ${HOME_BACK_LABEL}`} onClick={() => (onBack ?? backToHome)()}>
      {HOME_BACK_LABEL}
    </BackPill>
  )
}

/** Steps back when the user came from Home, so that the history doesn't hold it twice. */
export function useBackToHome(): () => void {
  const router = useLocalRouter()
  return () => (homeIsPreviousEntry() ? router.back() : router.replace(HOME_HREF, { scroll: false }))
}
