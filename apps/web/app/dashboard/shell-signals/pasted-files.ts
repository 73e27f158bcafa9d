/** Chromium's name for a picture on the clipboard that is no copied file. */
const PICTURE_NAME = 'image.png'

/** The files of a paste. Copied cells come with a picture of themselves, but their text is meant. */
export function pastedFiles(data: DataTransfer | null): File[] {
  const files = [...(data?.files ?? [])]
  // A copied file can come with its name as text.
  const hasText = !['', PICTURE_NAME].includes(data?.getData('text/plain') ?? '')
  return hasText && files[0]?.name === PICTURE_NAME ? [] : files
}
