import react from '@vitejs/plugin-react'
import tailwindcss from '@tailwindcss/vite'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { makeNewDatabase } from './packages/local-db/build/new-database.mjs'
import { findBrowser } from './tools/find-browser.mjs'

await makeNewDatabase()

const BROWSER_TESTS = '**/*.browser.test.{ts,tsx}'
/** They start whole browsers, as the tests of the built application do. */
const SHELL_TESTS = 'apps/desktop/platform/{chromium,contract}/**/*.test.ts'
const SKIPPED = ['**/node_modules/**', '**/dist/**']
/** Generous, for a busy machine. `npm test` names every test that needed its retry. */
const TIMEOUTS = {
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 15_000 } },
  setupFiles: 'tools/test-timeouts.ts',
  retry: process.env['CI'] ? 1 : 0,
}

export default defineConfig({
  test: {
    // Read only here, not in a project.
    browser: { connectTimeout: 3 * TIMEOUTS.hookTimeout },
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{packages,apps,tools,bench}/**/*.test.{ts,tsx}'],
          exclude: [...SKIPPED, BROWSER_TESTS, SHELL_TESTS],
          ...TIMEOUTS,
        },
      },
      {
        // In a page of a real browser, with its storage, locks and workers.
        plugins: [react(), tailwindcss()],
        // It finds its files beside itself, and a worker must not wait for it to be bundled.
        optimizeDeps: {
          exclude: ['@electric-sql/pglite', '@electric-sql/pglite-tools', 'released-engine'],
          // Found late, they would make a test's page load again.
          include: [
            '@datadog/browser-logs',
            '@datadog/browser-rum-slim',
            'posthog-js/dist/module.no-external.js',
            'posthog-js/dist/web-vitals.js',
            '@supabase/auth-js',
            'fast-check',
            'css-tree/generator',
            'css-tree/parser',
            'css-tree/tokenizer',
            'css-tree/walker',
            'dompurify',
            '@tiptap/pm/commands',
            '@tiptap/pm/history',
            '@tiptap/pm/transform',
            '@tiptap/react',
            '@tiptap/react/menus',
            '@tiptap/starter-kit',
            '@tiptap/extension-image',
            '@tiptap/extensions',
            'linkifyjs',
            'pdfjs-dist',
            'chrono-node',
            'cmdk',
            'libphonenumber-js/min',
            'sonner',
            'uqr',
            'ai',
            'idb',
            'leaflet',
            'supercluster',
            'geojson-vt',
            'topojson-client',
            'react-markdown',
            'remark-gfm',
            'remend',
          ],
        },
        test: {
          name: 'browser',
          include: [BROWSER_TESTS],
          exclude: SKIPPED,
          ...TIMEOUTS,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser() ?? '' } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        // The built application, used from outside.
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts', SHELL_TESTS],
          exclude: SKIPPED,
          ...TIMEOUTS,
        },
      },
    ],
  },
})
