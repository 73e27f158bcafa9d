/** How mails point to each other: SQL functions over their References header, and conditions that use them. */
const referenceIdsFunction = 'public.zenqo_mailbox_reference_ids_v1'
export const referenceKeysFunction = 'public.zenqo_mailbox_reference_keys_v1'

const WHITE_SPACE =
  '\t\n\v\f\r \u00a0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f\u3000\ufeff'

/** Does nothing when the function exists. */
const installFunction = (signature: string, definition: string) => `
DO $zenqo_install$
BEGIN
  IF pg_catalog.to_regprocedure('${signature}') IS NULL THEN
    EXECUTE $zenqo_definition$${definition}$zenqo_definition$;
  END IF;
END
$zenqo_install$;
`

/** The first splits a header into message ids, the second gives their digests. The second calls the first. */
export const MAILBOX_HEADER_FUNCTION_STATEMENTS = [
  installFunction(
    `${referenceIdsFunction}(text)`,
    `
CREATE FUNCTION ${referenceIdsFunction}(header text) RETURNS text[]
LANGUAGE sql IMMUTABLE PARALLEL SAFE SET search_path = pg_catalog
AS $zenqo_body$
  SELECT CASE
    WHEN header IS NULL OR header = '' THEN '{}'::text[]
    WHEN header COLLATE "C" ~ '<[^>]+>' THEN ARRAY(
      SELECT found[1]
      FROM regexp_matches(header COLLATE "C", '<[^>]+>', 'g') WITH ORDINALITY AS matches(found, place)
      ORDER BY place
    )
    ELSE array_remove(regexp_split_to_array(header COLLATE "C", '[${WHITE_SPACE}]+'), '')
  END
$zenqo_body$
`,
  ),
  installFunction(
    `${referenceKeysFunction}(text)`,
    `
CREATE FUNCTION ${referenceKeysFunction}(header text) RETURNS text[]
LANGUAGE sql IMMUTABLE PARALLEL SAFE SET search_path = pg_catalog
AS $zenqo_body$
  SELECT ARRAY(
    SELECT md5(id)
    FROM unnest(${referenceIdsFunction}(header)) WITH ORDINALITY AS ids(id, place)
    ORDER BY place
  )
$zenqo_body$
`,
  ),
]

// The conditions take SQL of our own queries, never a user's text. Each asks an index for the digest first.

export const mailboxReferenceIdsSql = (valueSql: string) => `${referenceIdsFunction}(${valueSql})`

export const mailboxHeaderEqualsSql = (columnSql: string, anchorSql: string) =>
  `(pg_catalog.md5(${columnSql}) = pg_catalog.md5(${anchorSql}) AND ${columnSql} = ${anchorSql})`

export const mailboxReferencesContainSql = (referenceSql: string, anchorSql: string) =>
  `(${referenceKeysFunction}(${referenceSql}) @> ARRAY[pg_catalog.md5(${anchorSql})]::text[] AND ${anchorSql} = ANY(${referenceIdsFunction}(${referenceSql})))`
