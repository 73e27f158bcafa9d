/** Shows what the assistant asks while the user is elsewhere. */
export const AskToastHost = () => null
