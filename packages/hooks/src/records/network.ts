import type { Contact } from '@zenqo/local-db/display/contact.ts'

/** What a query may call the table of contacts. It becomes part of the SQL, so nothing else will do. */
export type ContactsAlias = 'c' | 'contact' | 'contacts'

/** Leads that were found or imported, and that the user hasn't taken up. False where a column says nothing. */
export function outsideNetworkSql(alias?: ContactsAlias): string {
  const of = alias ? `${alias}.` : ''
  return `((${of}relationship_type = 'lead' AND ${of}data_source IN ('linkedin_import', 'discovery') AND ${of}is_self IS NOT TRUE) IS TRUE)`
}

export const inNetworkSql = (alias?: ContactsAlias): string =>
  `(NOT ${outsideNetworkSql(alias)} AND ${alias ? `${alias}.` : ''}is_self IS NOT TRUE)`

/** The rule of `outsideNetworkSql` for a person on screen. */
export const isOutsideNetwork = ({
  isSelf,
  relationshipType,
  dataSource,
}: Pick<Contact, 'isSelf' | 'relationshipType' | 'dataSource'>): boolean =>
  !isSelf && relationshipType === 'lead' && (dataSource === 'linkedin_import' || dataSource === 'discovery')
