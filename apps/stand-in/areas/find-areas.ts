import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

type AreaFile = 'area.ts' | 'sample.ts' | 'derived-sample.ts'

const findInAreas = (file: AreaFile) =>
  readdirSync(import.meta.dirname)
    .sort()
    .map(area => join(import.meta.dirname, area, file))
    .filter(path => existsSync(path))

/** The default export of this file in every area that has it, in the order of the areas' names. */
export async function importFromAreas<Export>(file: AreaFile): Promise<Export[]> {
  const modules: { default: Export }[] = await Promise.all(
    findInAreas(file).map(path => import(/* @vite-ignore */ path)),
  )
  return modules.map(module => module.default)
}

/** The source of every derived sample and of the files that it imports. Its rows take a database to make. */
export function readDerivingCode(): string {
  const paths = new Set(findInAreas('derived-sample.ts'))
  let code = ''
  for (const path of paths) {
    const source = readFileSync(path, 'utf8')
    code += source
    for (const [, imported] of source.matchAll(/^import (?!type )[^']*'(\.[^']+)'/gm))
      paths.add(join(dirname(path), imported!))
  }
  return code
}
