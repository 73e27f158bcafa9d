const FOLLOWING_END_PX = 32

/** The turn at the line a third down the transcript; null while the user follows its end. */
export function readingTurnIdOf(transcript: HTMLElement): string | null {
  const { clientHeight, scrollHeight, scrollTop } = transcript
  if (clientHeight === 0 || scrollHeight - scrollTop - clientHeight <= FOLLOWING_END_PX) return null
  const line = transcript.getBoundingClientRect().top + clientHeight / 3
  const groups = [...transcript.querySelectorAll<HTMLElement>('[data-chat-turn-id]')]
  const reading = groups.findLast(group => group.getBoundingClientRect().top <= line) ?? groups[0]
  return reading?.dataset.chatTurnId ?? null
}
