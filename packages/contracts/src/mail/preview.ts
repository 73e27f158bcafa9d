const ZERO_WIDTH = /[\u200b-\u200d\ufeff]/g
const LONE_GREETING =
  /^(?:hi|hey|hello|dear|good (?:morning|afternoon|evening)|bonjour|salut)(?:[ ,!:]+[^,!:?\r\n]{0,40})?[,!:]?$/i

/** A mail's text on one line, without an opening line that only greets. */
export function mailPreview(text: string): string {
  const lines = text.replace(ZERO_WIDTH, '').trim().split('\n')
  if (lines.length > 1 && LONE_GREETING.test(lines[0]!.trim())) lines.shift()
  return lines.join(' ').replace(/\s+/g, ' ').trim()
}
