/*
 * Supplies the placeholder rows for loading groups and the full-page message with a retry button.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { FeedRowPlaceholders, type FeedRowPlaceholdersProps } from '../../pieces/feed-row-placeholders.tsx'

/**
 * Callers can replace the label and the leading shape, but the number of rows is fixed at eight.
 */
export const GroupsLoadingRows = ({
  label = 'Loading groups',
  leading = 'stack',
}: Partial<FeedRowPlaceholdersProps>) => <FeedRowPlaceholders label={label} leading={leading} count={8} />

export interface RetryStateProps {
  title: string
  body: string
  /** A retry that fails again shows up as the caller's error, so its rejection is dropped here. */
  onRetry: () => unknown
}

/**
 * Promise.allSettled accepts plain values as well as promises, so onRetry may return either.
 * Nothing here tracks progress, so the button stays enabled during a retry.
 */
export const RetryState = ({ title, body, onRetry }: RetryStateProps) => (
  <EmptyState
    variant="action"
    icon={SEMANTIC_ICONS['navigation.groups']}
    title={title}
    body={body}
    action={
      <Button variant="secondary" onClick={() => void Promise.allSettled([onRetry()])}>
        Retry
      </Button>
    }
  />
)
