/**
 * Holds the colors of a world map as plain data. A palette is picked in two steps, first dark or
 * light, then standard or muted, and each combination fills every field of `Palette`, so no
 * fallback is needed. Sea and land are opaque, while coasts, borders and names are translucent and
 * take on some of the color beneath them.
 */
export interface Palette {
  sea: string
  /** A glow that fades out from the coasts. */
  shallows: string
  coast: string
  border: string
  // Land, by climate belt.
  polar: string
  boreal: string
  temperate: string
  arid: string
  tropical: string
  cityName: string
  countryName: string
}

/**
 * Spread into a palette, it fills the five belt fields at once, which gives land without climate
 * differences. A belt added to `Palette` has to be added here too, or the muted palettes no longer
 * type-check.
 */
const flatLand = (color: string) => ({ polar: color, boreal: color, temperate: color, arid: color, tropical: color })

/** The muted ones leave color to what is drawn on top. */
export const PALETTES: Record<'dark' | 'light', Record<'standard' | 'muted', Palette>> = {
  dark: {
    standard: {
      sea: '#08121d',
      shallows: 'rgba(64, 140, 200, 0.42)',
      coast: 'rgba(130, 190, 215, 0.26)',
      border: 'rgba(200, 225, 225, 0.17)',
      polar: '#263139',
      boreal: '#1a2a2c',
      temperate: '#1c2b2a',
      arid: '#292c28',
      tropical: '#192d26',
      cityName: 'rgba(226, 236, 238, 0.82)',
      countryName: 'rgba(176, 200, 202, 0.5)',
    },
    muted: {
      sea: '#090b0f',
      shallows: 'rgba(140, 160, 190, 0.16)',
      coast: 'rgba(200, 210, 225, 0.15)',
      border: 'rgba(220, 225, 235, 0.11)',
      ...flatLand('#1b1e23'),
      cityName: 'rgba(228, 231, 236, 0.7)',
      countryName: 'rgba(200, 205, 215, 0.38)',
    },
  },
  light: {
    standard: {
      sea: '#b9d9ec',
      shallows: 'rgba(255, 255, 255, 0.95)',
      coast: 'rgba(70, 125, 160, 0.36)',
      border: 'rgba(95, 105, 95, 0.28)',
      polar: '#fbfcfc',
      boreal: '#e6efe0',
      temperate: '#eef3e2',
      arid: '#f9f2df',
      tropical: '#e0eed6',
      cityName: 'rgba(32, 42, 46, 0.86)',
      countryName: 'rgba(70, 86, 80, 0.6)',
    },
    muted: {
      sea: '#dbe2e8',
      shallows: 'rgba(255, 255, 255, 0.8)',
      coast: 'rgba(90, 105, 120, 0.26)',
      border: 'rgba(90, 95, 105, 0.2)',
      ...flatLand('#fafaf9'),
      cityName: 'rgba(36, 40, 46, 0.74)',
      countryName: 'rgba(70, 76, 86, 0.48)',
    },
  },
}
