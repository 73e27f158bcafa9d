/** Command+N on a Mac, elsewhere Ctrl+N. Not in the command palette, behind which the new mail would open. */
export function isComposeShortcut({ key, metaKey, ctrlKey, shiftKey, altKey, target }: KeyboardEvent): boolean {
  if (target instanceof Element && target.closest('[cmdk-root]')) return false
  const isApple = /Mac|iPhone|iPad/.test(navigator.platform)
  return key.toLowerCase() === 'n' && metaKey === isApple && ctrlKey !== isApple && !shiftKey && !altKey
}
