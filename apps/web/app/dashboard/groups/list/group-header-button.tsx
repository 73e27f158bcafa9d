/*
 * Wraps an icon button so that its label becomes the tooltip; tooltip and className follow the
 * spread, so they override a caller's values.
 */
import { IconButton, type IconButtonProps } from '@zenqo/ui/buttons/icon-button.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'

export interface GroupHeaderButtonProps extends IconButtonProps {
  label: string
  Icon: Glyph
}

export const GroupHeaderButton = ({ label, Icon, ...button }: GroupHeaderButtonProps) => (
  <IconButton {...button} tooltip={label} className="aria-expanded:bg-surface-2 aria-expanded:text-ink-1">
    <Icon />
  </IconButton>
)
