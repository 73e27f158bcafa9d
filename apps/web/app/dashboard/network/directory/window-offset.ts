const STEP = 60
/** Rows kept above the first visible one. */
const LEAD = 24

/** Where the window of loaded rows begins for an index. It moves in steps, so that scrolling a little queries nothing. */
export const windowOffsetFor = (index: number) => Math.max(0, Math.floor((index - LEAD) / STEP) * STEP)
