/** How far from a point somebody counts as near it. */
export const NEARBY_RADIUS_KM = 50
