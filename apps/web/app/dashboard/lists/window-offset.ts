/** Where a window of two steps starts, so that it holds at least half a step of rows on either side of `index`. */
export const windowOffset = (index: number, step = 60): number =>
  Math.max(0, Math.floor((index - step / 2) / step) * step)
