import { initializeLocalTheme } from '@zenqo/ui/appearance/theme.ts'
import { startDatabaseEarly } from './start/start-database-early.ts'
import './styles.css'

// This script stays small, so that the database is under way while the rest of the page is still being loaded.
void startDatabaseEarly().then(() => import('./main.tsx'))
initializeLocalTheme()
