import { loadLater } from './load-later.tsx'

/** Each page by its path below "/dashboard". */
export const pages = {
  chat: loadLater(() => import('../../chat/chat-page.tsx')),
  'companies/[id]': loadLater(() => import('../../people/company-page.tsx')),
  feed: loadLater(() => import('../../feed/feed-page.tsx')),
  'files/[id]': loadLater(() => import('../../files/file-page.tsx')),
  files: loadLater(() => import('../../files/files-page.tsx')),
  'groups/[id]': loadLater(() => import('../../groups/group-detail-page.tsx')),
  groups: loadLater(() => import('../../groups/groups-page.tsx')),
  home: loadLater(() => import('../../home/home-page.tsx')),
  inbox: loadLater(() => import('../../mail/inbox-page.tsx')),
  network: loadLater(() => import('../../network/network-page.tsx')),
  'profile/[id]': loadLater(() => import('../../people/profile-page.tsx')),
  reminders: loadLater(() => import('../../reminders/tasks-page.tsx')),
  'settings/[[...slug]]': loadLater(() => import('../../settings/settings-page.tsx')),
}
