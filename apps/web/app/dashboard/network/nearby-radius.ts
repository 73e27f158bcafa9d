/** How far from a point a contact counts as near it. */
export const NEARBY_RADIUS_KM = 50
