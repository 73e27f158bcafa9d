// The script for plain pages outside the application.
import { runPageOrbs } from './page-orbs.ts'

runPageOrbs()
