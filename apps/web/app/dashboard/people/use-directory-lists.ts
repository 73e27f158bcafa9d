import { COMPANY_DIRECTORY } from './directory/companies.ts'
import { CONTACT_DIRECTORY } from './directory/contacts.ts'
import { DIRECTORY_WINDOW_SIZE, useDirectoryWindow } from './directory/use-directory-window.ts'

export type { DirectoryCompany } from './directory/companies.ts'
export type { DirectoryContact } from './directory/contacts.ts'

/** A window of the people in the user's network, those touched last first. */
export const useContactsList = ({ limit = DIRECTORY_WINDOW_SIZE, offset = 0 } = {}) =>
  useDirectoryWindow(CONTACT_DIRECTORY, { limit, offset })

/** A window of the user's companies, watched ones first. */
export const useCompaniesList = ({ limit = DIRECTORY_WINDOW_SIZE, offset = 0 } = {}) =>
  useDirectoryWindow(COMPANY_DIRECTORY, { limit, offset })
