import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'

export const MODE_LOOKS = {
  reply: { label: 'Reply', Glyph: SEMANTIC_ICONS['action.reply'] },
  'reply-all': { label: 'Reply all', Glyph: SEMANTIC_ICONS['action.replyAll'] },
  forward: { label: 'Forward', Glyph: SEMANTIC_ICONS['action.forward'] },
}
