import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults, RunOptions } from 'axe-core'
import type { Page } from 'playwright-core'

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
declare const axe: { run(options: RunOptions): Promise<AxeResults> }

/** Contrast is the theme's business, and a picker is named after its purpose while it shows its value. */
const RULES = { 'color-contrast': { enabled: false }, 'label-content-name-mismatch': { enabled: false } }

/** The Chromium shell adds its script to every frame, also to those of mails, which rightly run none. */
const SHELL_SCRIPT = "Blocked script execution in 'about:blank'"

/**
 * Collects what must not happen while the application is used: uncaught errors, errors in the page's console, and calls
 * for which the stand-in server has no route.
 */
export function watchPage(page: Page, server: string) {
  const errors: string[] = []
  const reported = new Set<string>()
  page.on('pageerror', error => errors.push(error.stack ?? error.message))
  page.on('console', message => {
    if (message.type() === 'error' && !message.text().startsWith(SHELL_SCRIPT))
      errors.push(`${message.text()} (${message.location().url})`)
  })
  return {
    /** Returns what went wrong since the last call. */
    async takeErrors(): Promise<string[]> {
      const response = await fetch(`${server}/stand-in/missing-routes`)
      const missing: string[] = await response.json()
      const unreported = missing.filter(call => !reported.has(call))
      for (const call of unreported) reported.add(call)
      return [...errors.splice(0), ...unreported.map(call => `no route for ${call}`)]
    },
  }
}

/** Returns the serious and critical findings on what the page shows now. */
export async function findAccessibilityFaults(page: Page): Promise<string[]> {
  await page.evaluate(AXE)
  const { violations } = await page.evaluate(rules => axe.run({ iframes: false, rules }), RULES)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => `${id}: ${nodes[0]?.html.slice(0, 200)}`)
}
