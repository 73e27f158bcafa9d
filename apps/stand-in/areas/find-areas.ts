import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** The default export of this file in every area that has it, in the order of the areas' names. */
export async function importFromAreas<Export>(file: 'area.ts' | 'sample.ts'): Promise<Export[]> {
  const paths = readdirSync(import.meta.dirname)
    .sort()
    .map(area => join(import.meta.dirname, area, file))
    .filter(path => existsSync(path))
  const modules: { default: Export }[] = await Promise.all(paths.map(path => import(/* @vite-ignore */ path)))
  return modules.map(module => module.default)
}
