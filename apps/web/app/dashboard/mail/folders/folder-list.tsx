import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { MailListState } from '../../mailbox/inbox-email.ts'
import type { EmptyListProps } from '../list/list-view.ts'
import { MailFirstLoad, MailReachLine } from '../list/loading-lines.tsx'
import { type MailListRow, VirtualMailList, type VirtualMailListProps } from '../list/virtual-mail-list.tsx'
import { EMPTY_FOLDERS, type MailFolder } from './folders.ts'

interface FolderListProps<Row> extends EmptyListProps, Pick<VirtualMailListProps<Row>, 'rows' | 'describeRow'> {
  folder: MailFolder
  state: MailListState
}

/** A folder's rows, or why there are none. */
export function FolderList<Row extends MailListRow>(props: FolderListProps<Row>) {
  const { folder, rows, describeRow, emptyState, noMailAccount } = props
  const { window, isLoading, error, retry } = props.state
  if (window.total > 0)
    return <VirtualMailList listKey={folder} rows={rows} window={window} describeRow={describeRow} />
  if (error && !noMailAccount) return <MailReachLine retry={retry} />
  if (isLoading && !noMailAccount) return <MailFirstLoad />
  const { icon, ...copy } = EMPTY_FOLDERS[folder]
  return emptyState ?? <EmptyState variant="idle" icon={SEMANTIC_ICONS[icon]} {...copy} />
}
