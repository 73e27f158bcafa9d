import type { PanelProps, ThreadView } from '../rail/views.ts'
import { ThreadDetail } from './thread/thread-detail.tsx'

/** The thread reader in the rail. */
export const ThreadPanelContainer = ({ view, onClose }: PanelProps<ThreadView>) => (
  <div className="h-full pt-(--rail-top-inset)">
    <ThreadDetail messageId={view.messageId} onClose={onClose} />
  </div>
)
