import { Logo } from '@zenqo/ui/icons/logo.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { HOME_HREF } from '../../navigation/addresses.ts'
import { isHomePath } from '../../navigation/conversation-address.ts'
import { Link } from '../../navigation/link.tsx'
import { usePathname } from '../../navigation/router.ts'
import { AccountMenu } from '../account-menu/account-menu.tsx'
import { requestHomeRest } from '../../shell-signals/signals.ts'
import { mainNavigation } from './main-navigation.ts'
import { NavLink } from './nav-link.tsx'
import { SidebarSearchTrigger } from './search-trigger.tsx'

export const SIDEBAR_ID = 'dashboard-sidebar'
const COPY = { home: 'zenqo, go to Home', navigation: 'Main navigation' }

/** Leads to each section. Without its words it is a rail of icons. */
export function Sidebar({ collapsed }: { collapsed: boolean }) {
  const path = usePathname()
  return (
    <div
      id={SIDEBAR_ID}
      data-sidebar={collapsed ? 'collapsed' : 'expanded'}
      className={cn(
        'flex h-full shrink-0 flex-col px-3 transition-[width] duration-200 ease-out',
        collapsed ? 'w-16' : 'w-43',
      )}
    >
      <div data-sidebar-head="" className="flex shrink-0 pt-13 pb-3">
        <Link
          href={HOME_HREF}
          aria-label={COPY.home}
          onClick={({ detail: clicks }) => clicks < 2 && isHomePath(path) && requestHomeRest()}
          className={cn('flex h-8 w-10 items-center justify-center rounded-md', focusRing)}
        >
          <Logo width={15} height={18} />
        </Link>
      </div>
      <SidebarSearchTrigger collapsed={collapsed} />
      <nav aria-label={COPY.navigation} className="-mx-1 min-h-0 flex-1 overflow-y-auto px-1 py-3">
        <ul className="flex flex-col gap-1">
          {mainNavigation.map(item => (
            <li key={item.href}>
              <NavLink item={item} collapsed={collapsed} />
            </li>
          ))}
        </ul>
      </nav>
      <div className={cn('border-t py-3 transition-colors', collapsed ? 'border-transparent' : 'border-hairline')}>
        <AccountMenu />
      </div>
    </div>
  )
}
