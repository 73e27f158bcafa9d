/** Which key was pressed, as without Caps Lock. With Shift a letter is another shortcut. */
export const shortcutKey = ({ key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>): string =>
  key.length === 1 && !shiftKey ? key.toLowerCase() : key
