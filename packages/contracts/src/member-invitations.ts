/** How many people each member can invite. */
export const MEMBER_INVITATION_SLOTS = 2
