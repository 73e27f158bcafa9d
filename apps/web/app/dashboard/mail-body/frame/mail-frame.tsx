import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useState } from 'react'
import type { Hotspot } from './frame-input.ts'
import { type MailFrameOptions, useMailFrame } from './use-mail-frame.ts'
import { MIN_INLINE_HEIGHT } from './watch-frame.ts'

const MAX_INLINE_HEIGHT = 8000
/** Never add `allow-scripts`: the frame has the page's origin, and could reach the desktop bridge through `parent`. */
const SANDBOX = 'allow-same-origin allow-popups allow-popups-to-escape-sandbox'
const COPY = { showAll: 'Show full email', writeTo: (href: string) => `Write to ${href.slice('mailto:'.length)}` }

export interface MailFrameProps extends MailFrameOptions {
  title: string
  /** The column's width, for the height that the mail had last time. */
  width: number
}

/** A sandboxed frame that is as tall as the mail in it, and invisible until that is known. */
export function MailFrame({ title, width, ...options }: MailFrameProps) {
  const { mail, memory, onMailto } = options
  const { frameRef, frameKey, handleLoad, height, hotspots } = useMailFrame(options)
  const [isExpanded, setExpanded] = useState(false)
  const isRevealed = height !== null
  const fullHeight = Math.max(MIN_INLINE_HEIGHT, height ?? memory.get(width) ?? 0)
  const isCapped = fullHeight > MAX_INLINE_HEIGHT && !isExpanded
  const isOnWhite = mail.mode === 'light'

  return (
    <div
      data-mail-body={mail.mode === 'text' ? 'plain' : 'rich'}
      data-mail-mode={mail.mode}
      // The clip also keeps hot spots, which the mail positions, off the rest of the page.
      className={cn(
        'relative overflow-clip',
        mail.mode !== 'text' && 'rounded-lg',
        isOnWhite && isRevealed && 'bg-white',
      )}
      style={{ height: isCapped ? MAX_INLINE_HEIGHT : fullHeight }}
    >
      <iframe
        key={frameKey}
        ref={frameRef}
        title={title}
        sandbox={SANDBOX}
        scrolling="no"
        onLoad={handleLoad}
        className={cn('block size-full border-0 bg-transparent', !isRevealed && 'invisible')}
        style={{ colorScheme: mail.scheme }}
      />
      {isRevealed &&
        onMailto &&
        hotspots.map((hotspot, index) => <MailtoHotspot key={index} hotspot={hotspot} onMailto={onMailto} />)}
      {isCapped && (
        <Button
          variant="secondary"
          size="sm"
          className="absolute bottom-4 left-1/2 -translate-x-1/2"
          onClick={() => setExpanded(true)}
        >
          {COPY.showAll}
        </Button>
      )}
    </div>
  )
}

function MailtoHotspot({ hotspot: { href, ...box }, onMailto }: { hotspot: Hotspot; onMailto: (url: URL) => void }) {
  const url = parseUrl(href)
  if (!url) return null
  return (
    <button
      type="button"
      data-mailto-hotspot=""
      aria-label={COPY.writeTo(href)}
      className="absolute cursor-pointer"
      style={box}
      onClick={() => onMailto(url)}
    />
  )
}
