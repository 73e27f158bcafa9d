// The script for plain pages outside the application. `npx esbuild --bundle --minify` with this file's path prints it.
import { runPageOrbs } from './page-orbs.ts'

runPageOrbs()
