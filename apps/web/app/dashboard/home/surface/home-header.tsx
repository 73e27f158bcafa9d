import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ChatTab } from '../../chat/chat-tab.tsx'
import { HeaderSearchTrigger } from '../../pieces/header-search-trigger.tsx'
import { SectionTabs } from '../../pieces/section-tabs.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'

const NewChatGlyph = SEMANTIC_ICONS['action.newConversation']
const COPY = { ask: 'Ask Qiro', newChat: 'New chat', history: 'History' }

interface HomeHeaderProps {
  /** Null at rest. */
  tab: ChatTab | null
  hasThread: boolean
  onTabChange: (tab: ChatTab) => void
  onNewChat: () => void
}

export function HomeHeader({ tab, hasThread, onTabChange, onNewChat }: HomeHeaderProps) {
  const tabs = [
    { id: 'ask', label: hasThread ? COPY.ask : COPY.newChat },
    { id: 'history', label: COPY.history },
  ]
  return (
    <TopBar className={cn('justify-between pr-4', !tab && 'border-transparent')}>
      <SectionTabs tabs={tabs} activeId={tab ?? ''} onChange={id => onTabChange(id as ChatTab)} />
      <div
        inert={tab !== 'ask'}
        className="flex gap-0.5 transition-[opacity,translate] duration-(--dur-base) inert:-translate-y-1.5 inert:opacity-0"
      >
        <HeaderSearchTrigger />
        <IconButton tooltip={COPY.newChat} onClick={onNewChat}>
          <NewChatGlyph />
        </IconButton>
      </div>
    </TopBar>
  )
}
