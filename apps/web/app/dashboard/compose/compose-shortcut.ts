/** Command+N on a Mac, elsewhere Ctrl+N. */
export function isComposeShortcut({ key, metaKey, ctrlKey, shiftKey, altKey }: KeyboardEvent): boolean {
  const isApple = /Mac|iPhone|iPad/.test(navigator.platform)
  return key.toLowerCase() === 'n' && metaKey === isApple && ctrlKey !== isApple && !shiftKey && !altKey
}
