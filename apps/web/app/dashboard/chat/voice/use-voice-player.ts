import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useRef, useState } from 'react'
import type { TurnVoice } from '../../chat-session/turns.ts'
import { voiceAudioOf } from '../../chat-session/voice-outbox.ts'
import { fetchComputerFile } from '../computer-files.ts'
import { clampUnit } from './levels.ts'

/** A message that is still in the outbox has no input id. */
export type PlayableVoice = Omit<TurnVoice, 'inputId'> & { inputId?: string }

/** One voice message plays at a time in the whole page. */
let playingAudio: HTMLAudioElement | null = null

/** A stored recording is downloaded at the first play or seek. */
export function useVoicePlayer({ audioUrl, inputId, fileId, durationSeconds }: PlayableVoice) {
  const scope = useDashboardScope()
  const lifetime = useViewLifetime()
  const [playing, setPlaying] = useState(false)
  const [progress, setProgress] = useState(0)
  const loading = useRef<Promise<HTMLAudioElement | null> | null>(null)

  // Hiding the view pauses, also a play that was still waiting for its download.
  useEffect(() => () => void loading.current?.then(audio => audio?.pause()), [])

  // A recorder's own files state no duration.
  const lengthOf = ({ duration }: HTMLAudioElement) =>
    Number.isFinite(duration) && duration > 0 ? duration : durationSeconds

  async function resolveSource(): Promise<string | null> {
    const local = audioUrl ?? (inputId && voiceAudioOf(inputId))
    if (local) return local
    const content = fileId ? await fetchComputerFile({ id: fileId }, scope, lifetime) : null
    if (!content) return null
    const url = URL.createObjectURL(content)
    lifetime.addEventListener('abort', () => URL.revokeObjectURL(url))
    return url
  }

  async function createAudio(): Promise<HTMLAudioElement | null> {
    const source = await resolveSource()
    if (!source) {
      // The next play tries the download again.
      loading.current = null
      return null
    }
    const audio = new Audio(source)
    audio.addEventListener('play', () => setPlaying(true))
    audio.addEventListener('pause', () => setPlaying(false))
    audio.addEventListener('timeupdate', () => setProgress(clampUnit(audio.currentTime / lengthOf(audio)) || 0))
    audio.addEventListener('ended', () => setProgress(0))
    return audio
  }
  function withAudio(act: (audio: HTMLAudioElement) => void) {
    loading.current ??= createAudio()
    void loading.current.then(audio => audio && act(audio))
  }

  return {
    playing,
    progress,
    toggle: () =>
      withAudio(audio => {
        if (!audio.paused) return audio.pause()
        playingAudio?.pause()
        playingAudio = audio
        audio.play().catch(() => setPlaying(false))
      }),
    seek: (fraction: number) =>
      withAudio(audio => {
        audio.currentTime = fraction * lengthOf(audio)
        setProgress(fraction)
      }),
  }
}
