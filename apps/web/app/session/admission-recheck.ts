export const RECHECK_ADMISSION_EVENT = 'zenqo:recheck-admission'

/** Has the window ask the server at once whether its session still stands, instead of at the next interval. */
export const recheckAdmission = () => void window.dispatchEvent(new Event(RECHECK_ADMISSION_EVENT))
