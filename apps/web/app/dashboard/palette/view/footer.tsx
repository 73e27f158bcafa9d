import type { CommandMode } from '@zenqo/command-kit/command.ts'
import { KeyCap } from '../../pieces/key-cap.tsx'

const COPY = { navigate: 'Navigate', select: 'Select', insert: 'Insert mention', close: 'Close' }

export const Footer = ({ mode }: { mode: CommandMode }) => (
  <footer className="flex items-center gap-4 border-t border-hairline px-4 py-2.5">
    <FooterHint keys={['↑', '↓']} label={COPY.navigate} />
    <FooterHint keys={['↵']} label={mode === 'mention' ? COPY.insert : COPY.select} />
    <FooterHint keys={['esc']} label={COPY.close} />
  </footer>
)

const FooterHint = ({ keys, label }: { keys: readonly string[]; label: string }) => (
  <span className="type-caption flex items-center gap-1 text-ink-3">
    {keys.map(key => (
      <KeyCap key={key}>{key}</KeyCap>
    ))}
    <span className="ml-0.5">{label}</span>
  </span>
)
