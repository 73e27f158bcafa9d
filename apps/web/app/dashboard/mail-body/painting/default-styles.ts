import type { MailLook, Scheme } from '../mail-look.ts'
import { HIGHLIGHT_ATTRIBUTE } from './highlights.ts'

export const DEFAULT_TEXT_SIZE = 15
const FONT = '-apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif'
const COLORS = {
  dark: { ink: '#e8eaee', page: '#121418' },
  light: { ink: '#1c1c1e', page: '#ffffff' },
}

/** The style sheet that comes before a mail's own. In the text look it also overrides them. */
export function defaultStyles(look: MailLook, scheme: Scheme, textSize: number): string {
  const { ink, page } = COLORS[scheme]
  const base = `
    html, body { margin: 0; padding: 0; overflow: hidden }
    html { -webkit-text-size-adjust: 100%; background: ${look === 'text' ? 'transparent' : page} }
    body { font-family: ${FONT}; font-size: 15px; line-height: 1.55; color: ${ink}; overflow-wrap: break-word }
    img { max-width: 100% }
    pre { white-space: pre-wrap }
    a { cursor: pointer }`
  if (look !== 'text') return base
  return `${base}
    html, body { background: transparent !important }
    body { font-family: ${FONT} !important; font-size: ${textSize}px !important; color: ${ink} !important }
    body * {
      font-family: inherit !important; font-size: inherit !important; color: inherit !important;
      background-color: transparent !important; background-image: none !important
    }
    body a { color: LinkText !important }
    [${HIGHLIGHT_ATTRIBUTE}] a { color: inherit !important }
    td, div { border-color: currentColor !important }`
}
