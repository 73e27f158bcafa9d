/** The lower-cased text after an address's last "@"; null when there is none. */
export const domainOf = (email: string | null | undefined): string | null =>
  (email?.includes('@') && email.slice(email.lastIndexOf('@') + 1).toLowerCase()) || null
