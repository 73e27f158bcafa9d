import { expect, test } from 'vitest'
import { findImportFaults } from './check-imports.mjs'

const DASHBOARD = 'apps/web/app/dashboard'

test.each([
  {
    name: 'a package that may not import another',
    sources: { 'packages/contracts/src/a.ts': "import type { B } from '../../local-db/src/b.ts'" },
    fault: 'packages/contracts may not import packages/local-db',
  },
  {
    name: 'the same by the name of the package, over several lines',
    sources: { 'apps/desktop/main/a.ts': "import {\n  b,\n  c as d,\n} from '@zenqo/ui/b.tsx'" },
    fault: 'apps/desktop/main may not import packages/ui',
  },
  {
    name: 'the same by an import on demand',
    sources: { 'apps/desktop/bridge/a.ts': "const b = await import('../main/b.ts')" },
    fault: 'apps/desktop/bridge may not import apps/desktop/main',
  },
  {
    name: "a worker's script in another package",
    sources: { 'packages/ui/src/a.ts': "new Worker(new URL('../../hooks/src/b.ts', import.meta.url))" },
    fault: 'packages/ui may not import packages/hooks',
  },
  {
    name: 'a subfolder of another area',
    sources: { [`${DASHBOARD}/mail/a.ts`]: "export * from '../people/rows/b.ts'" },
    fault: `that subfolder is for ${DASHBOARD}/people alone`,
  },
  {
    name: 'a type from a higher floor',
    sources: { [`${DASHBOARD}/rail/a.ts`]: "import type { B } from '../people/b.ts'" },
    fault: 'rail (floor 6) may not import people (floor 9)',
  },
  {
    name: 'a lazy import from the same floor',
    sources: { [`${DASHBOARD}/mail/reader/a.ts`]: "import('../../chat/b.tsx')" },
    fault: 'mail (floor 11) may not import chat (floor 11)',
  },
  {
    name: 'an entry script imported from below',
    sources: { 'apps/web/app/session/a.ts': "import { b } from '../first.ts'" },
    fault: 'app/session (floor 2) may not import app/start (floor 14)',
  },
  {
    name: 'a folder that the table lacks',
    sources: { [`${DASHBOARD}/misc/a.ts`]: '' },
    fault: 'misc has no floor',
  },
  {
    name: 'a cycle',
    sources: {
      'packages/ui/src/a.ts': "import './b.ts'",
      'packages/ui/src/b.ts': "export { c } from './c.ts'",
      'packages/ui/src/c.ts': "import { b } from './b.ts'",
    },
    fault: 'cycle: packages/ui/src/b.ts -> packages/ui/src/c.ts -> packages/ui/src/b.ts',
  },
])('finds $name', ({ sources, fault }) => {
  expect(findImportFaults(sources)).toEqual([expect.stringContaining(fault)])
})

test('lets the rest pass', () => {
  const sources = {
    [`${DASHBOARD}/mail/a.ts`]:
      "import { row } from '../people/row.ts'\nimport { x } from './rows/x.ts'\nimport 'react'",
    [`${DASHBOARD}/mail/dock/a.ts`]: "import { draft } from '../../compose/core/draft.ts'",
    [`${DASHBOARD}/people/row.ts`]: "import { live } from '@zenqo/hooks/live.ts'\nimport '../shell/window.css'",
    'packages/local-db/src/client.ts': "new URL('./worker.ts', import.meta.url)",
    'packages/local-db/src/worker.ts': "import type { Client } from './client.ts'",
  }
  expect(findImportFaults(sources)).toEqual([])
})
