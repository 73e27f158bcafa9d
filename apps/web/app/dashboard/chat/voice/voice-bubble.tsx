/*
 * Shows a voice message as a play button, a waveform and its length, with the transcript or a
 * retry note below. The player hook holds the playback state: its progress marks the played bars,
 * and pressing the bars goes back to it as a seek.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { ComposerButton } from '../composer/composer-button.tsx'
import { TRY_AGAIN_COPY } from '../transcript/turn-error-row.tsx'
import { formatVoiceTime } from './levels.ts'
import { type PlayableVoice, useVoicePlayer } from './use-voice-player.ts'
import { VoicePeaks } from './waveform.tsx'

const VOICE_NO_WORDS_COPY = "Qiro couldn't make out the words."

const PLAY = { label: 'Play', icon: SEMANTIC_ICONS['action.play'] }
const PAUSE = { label: 'Pause', icon: SEMANTIC_ICONS['action.pause'] }

interface VoiceMessageBubbleProps {
  voice: PlayableVoice
  /**
   * The transcript shows only in "ready", and an empty one leaves no paragraph. "transcribing"
   * animates the waveform, but playing and seeking still work.
   */
  state?: 'ready' | 'transcribing' | 'no_speech'
  /**
   * Used only in "no_speech"; without it the note has no button.
   */
  onRetry?: () => void
}

export function VoiceMessageBubble({ voice, state = 'ready', onRetry }: VoiceMessageBubbleProps) {
  // playing follows the audio element's own events, so the button still says Play while a first
  // download runs.
  const { playing, progress, toggle, seek } = useVoicePlayer(voice)
  return (
    <div className="flex min-w-0 flex-col items-end gap-1.5">
      <div className="flex max-w-full items-center gap-3 rounded-2xl bg-surface-2 py-1.5 pr-4 pl-1.5 text-ink-1">
        <ComposerButton {...(playing ? PAUSE : PLAY)} look="filled" className="[&_svg]:fill-current" onClick={toggle} />
        <span className={cn('min-w-0 overflow-hidden', state === 'transcribing' && 'animate-breathe')}>
          <VoicePeaks peaks={voice.peaks} progress={progress} onSeek={seek} />
        </span>
        <span className="type-caption shrink-0 text-ink-3 tabular-nums">
          {formatVoiceTime(voice.durationSeconds * 1000)}
        </span>
      </div>
      {state === 'ready' && voice.transcript && (
        <p className="type-caption max-w-md text-right text-ink-3">{voice.transcript}</p>
      )}
      {state === 'no_speech' && (
        <p className="type-caption flex items-center gap-2 text-ink-3">
          {VOICE_NO_WORDS_COPY}
          {onRetry && (
            <Button variant="link" className="text-xs font-medium" onClick={onRetry}>
              {TRY_AGAIN_COPY}
            </Button>
          )}
        </p>
      )}
    </div>
  )
}
