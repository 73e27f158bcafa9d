import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { fallbackToneAttributes } from '@zenqo/ui/people/fallback-tone.ts'
import { personInitials } from '@zenqo/ui/people/initials.ts'
import { usePersonAvatarSource } from '@zenqo/ui/people/portrait-source.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type ReactNode, useState } from 'react'
import { networkHref } from '../../navigation/addresses.ts'
import { PageBack } from '../../navigation/page-back.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'

const PORTRAIT_PX = 252
const SQUARE = 'aspect-square shrink-0 overflow-hidden rounded-[18%]'

interface PortraitProps {
  name: string
  imageSrc: string | null
  /** Chooses the colors that stand in for a missing picture. */
  seed?: string | null | undefined
}

export interface EntityProfileLayoutProps extends PortraitProps {
  kind?: 'person' | 'company'
  loading?: boolean
  headerActions?: ReactNode
  /** The heading block beside the portrait. Without it there is no portrait. */
  recordHeader?: ReactNode
  children: ReactNode
}

/** The frame of a person's or a company's page. */
export function EntityProfileLayout(props: EntityProfileLayoutProps) {
  const { kind = 'person', loading = false, headerActions, recordHeader, children, ...portrait } = props
  const isCompany = kind === 'company'
  return (
    <section aria-label={props.name} aria-busy={loading || undefined} className="flex h-full min-w-0 flex-col">
      <TopBar leading>
        <PageBack parentHref={networkHref(isCompany ? 'companies' : 'contacts')} parentLabel="Network" />
        <p className="type-row min-w-0 flex-1 truncate text-ink-1">{props.name}</p>
        {headerActions}
      </TopBar>
      <div className="min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
        <div className="mx-auto flex min-h-full max-w-[1080px] flex-col gap-6 px-10 pt-10 pb-16">
          {recordHeader && (
            <div className={cn('flex gap-8', isCompany ? 'items-center' : 'items-start')}>
              <div className="min-w-0 flex-1">{recordHeader}</div>
              {isCompany ? <CompanyPortrait {...portrait} /> : <PersonPortrait {...portrait} />}
            </div>
          )}
          {children}
        </div>
      </div>
    </section>
  )
}

const CompanyPortrait = ({ name, imageSrc, seed }: PortraitProps) => (
  <div data-entity-profile-portrait="company" className={cn(SQUARE, 'flex w-1/4 max-w-24')}>
    <CompanyAvatar key={imageSrc} size="2xl" src={imageSrc} seed={seed} alt={name} className="size-full" />
  </div>
)

function PersonPortrait({ name, imageSrc, seed }: PortraitProps) {
  const photo = usePersonAvatarSource(imageSrc, Math.ceil(PORTRAIT_PX * devicePixelRatio))
  const [failed, setFailed] = useState<string | null>(null)
  const tone = fallbackToneAttributes(seed)
  return (
    <div
      data-entity-profile-portrait="person"
      {...tone}
      className={cn(SQUARE, '@container w-[30%]', !('data-fallback-tone' in tone) && 'bg-surface-2 text-ink-3')}
      style={{ maxWidth: PORTRAIT_PX }}
    >
      {photo && photo !== failed ? (
        <img
          src={photo}
          alt={name}
          draggable={false}
          className="size-full object-cover object-[center_28%]"
          onError={() => setFailed(photo)}
        />
      ) : (
        <span role="img" aria-label={name} className="grid size-full place-items-center text-[30cqw] font-semibold">
          {personInitials(name)}
        </span>
      )}
    </div>
  )
}
