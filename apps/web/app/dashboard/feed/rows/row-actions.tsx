/*
 * Provides the pin and dismiss controls that single rows and groups share. Both keep no state: the
 * caller supplies the disabled flag and the callback.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RowOverflowMenu } from '@zenqo/ui/rows/row-overflow-menu.tsx'
import { RowActionButton } from '../../pieces/row-action-button.tsx'

export const PinButton = ({ isPinned, ...button }: { isPinned: boolean; disabled: boolean; onClick: () => void }) => (
  <RowActionButton
    {...button}
    label={isPinned ? 'Unpin' : 'Pin'}
    tone="brand"
    Icon={SEMANTIC_ICONS['action.pin']}
    iconClassName={isPinned ? 'fill-current' : undefined}
  />
)

/**
 * The caller's `disabled` and `onSelect` land on the menu's one entry, not on the menu.
 */
export const DismissMenu = (action: { disabled: boolean; onSelect: () => void }) => (
  <RowOverflowMenu
    actions={[{ key: 'dismiss', label: 'Dismiss', danger: true, icon: SEMANTIC_ICONS['action.close'], ...action }]}
  />
)
