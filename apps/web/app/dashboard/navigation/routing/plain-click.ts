import type { MouseEvent as ReactMouseEvent } from 'react'

/** Whether a click on a link just means to go there: not to a new window, and not to save what is there. */
export const isPlainClick = (event: MouseEvent | ReactMouseEvent, link: HTMLAnchorElement): boolean =>
  !event.defaultPrevented &&
  event.button === 0 &&
  !(event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) &&
  ['', '_self'].includes(link.target) &&
  !link.hasAttribute('download')
