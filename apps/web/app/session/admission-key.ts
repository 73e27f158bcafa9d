/** Where the saved admission stands in the page's storage. The page's first script looks there too. */
export const ADMISSION_KEY = 'zenqo.local-shell.admission.v1'
