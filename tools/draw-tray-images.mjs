import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from './find-browser.mjs'

// Draws the images of the menu bar into apps/desktop/resources, each at 1x and 2x, and the application's icon.
// Run it after a change here:
//   node tools/draw-tray-images.mjs

const RESOURCES = join(import.meta.dirname, '../apps/desktop/resources')

/** An orb on its way around a ring, on a field of 18 units. */
const mark = (/** @type {string} */ ring, /** @type {string} */ orb) => `
  <path d="M 12.8 3.9 A 6.3 6.3 0 1 0 15.2 8.1" fill="none" stroke="${ring}" stroke-width="1.8" stroke-linecap="round"/>
  <circle cx="14.2" cy="4.6" r="2.2" fill="${orb}"/>
  <circle cx="9" cy="9" r="2" fill="${ring}"/>`

/** A white sign on a coloured tile of 16 units. */
const tile = (/** @type {string} */ colour, /** @type {string} */ sign) => `
  <rect x="0.5" y="0.5" width="15" height="15" rx="3.8" fill="${colour}"/>
  <g fill="none" stroke="#fff" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">${sign}</g>`

const ENVELOPE = '<rect x="3.4" y="4.6" width="9.2" height="6.8" rx="1.2"/><path d="M 3.8 5.4 L 8 8.7 L 12.2 5.4"/>'

/** @type {Record<string, { size: number, drawing: string }>} */
const IMAGES = {
  // The system gives a template its colour.
  trayTemplate: { size: 18, drawing: mark('#000', '#000') },
  trayAttention: { size: 18, drawing: mark('#8e8e93', '#ff9f0a') },
  'providers/linkedin': {
    size: 16,
    drawing: tile(
      '#2f6fb7',
      '<circle cx="8" cy="5.6" r="1.9"/><path d="M 4 12.2 C 4.3 9.6 6 8.9 8 8.9 S 11.7 9.6 12 12.2"/>',
    ),
  },
  'providers/whatsapp': {
    size: 16,
    drawing: tile('#2fb457', '<path d="M 3.7 12.3 L 4.5 9.9 A 4.2 4.2 0 1 1 6.2 11.6 Z"/>'),
  },
  'providers/gmail': { size: 16, drawing: tile('#d6493b', ENVELOPE) },
  'providers/outlook': { size: 16, drawing: tile('#2b7cd3', ENVELOPE) },
  'providers/notion': {
    size: 16,
    drawing: tile(
      '#5b5b60',
      '<path d="M 4.6 3.6 H 9.4 L 11.6 5.8 V 12.4 H 4.6 Z"/><path d="M 6.6 7.4 H 9.6 M 6.6 9.8 H 9.6"/>',
    ),
  },
  'providers/slack': {
    size: 16,
    drawing: tile('#7a3e87', '<path d="M 6.7 3.8 L 5.7 12.2 M 10.3 3.8 L 9.3 12.2 M 4 6.4 H 12.4 M 3.6 9.6 H 12"/>'),
  },
  'providers/granola': {
    size: 16,
    drawing: tile('#8a9a3b', '<path d="M 4 7 V 9 M 6 5.2 V 10.8 M 8 3.8 V 12.2 M 10 5.8 V 10.2 M 12 7.2 V 8.8"/>'),
  },
  'providers/mcp': {
    size: 16,
    drawing: tile(
      '#4b4fc4',
      '<circle cx="4.9" cy="8" r="1.5"/><circle cx="11.1" cy="4.9" r="1.5"/><circle cx="11.1" cy="11.1" r="1.5"/><path d="M 6.3 7.3 L 9.7 5.6 M 6.3 8.7 L 9.7 10.4"/>',
    ),
  },
}

const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
for (const scale of [1, 2]) {
  const page = await browser.newPage({ deviceScaleFactor: scale })
  for (const [name, { size, drawing }] of Object.entries(IMAGES)) {
    await page.setViewportSize({ width: size, height: size })
    await page.setContent(
      `<body style="margin:0"><svg style="display:block" width="${size}" height="${size}" xmlns="http://www.w3.org/2000/svg">${drawing}</svg>`,
    )
    const path = join(RESOURCES, `${name}${scale === 1 ? '' : '@2x'}.png`)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, await page.screenshot({ omitBackground: true }))
  }
}

/** The product's mark on the rounded square of a macOS icon. */
const ICON = `
  <rect x="100" y="100" width="824" height="824" rx="185" fill="#0a0a0a"/>
  <g transform="translate(317 268) scale(6.8)" fill="#fafafa"><circle cx="24" cy="48" r="24"/><circle cx="49" cy="11" r="11"/></g>`
const page = await browser.newPage({ viewport: { width: 1024, height: 1024 } })
await page.setContent(`<body style="margin:0"><svg style="display:block" width="1024" height="1024">${ICON}</svg>`)
await page.screenshot({ path: join(RESOURCES, '../packaging/icon.png'), omitBackground: true })
await browser.close()
