/** What follows a name behind a comma, in lower case and without dots: degrees, generations and legal forms. */
const SUFFIXES = new Set(
  `jr sr ii iii iv phd md mba msc bsc mph dds dvm rn jd llm llb esq cpa cfa pmp
  inc incorporated ltd limited llc llp lp plc corp corporation co gmbh ag kg sa sas sarl srl spa bv nv ab oy`.split(
    /\s+/,
  ),
)

/** "Lovelace, Ada" becomes "Ada Lovelace". "Ada Lovelace, PhD" stays. */
export function flipSenderName(name: string): string {
  const [last = '', ...rest] = name.split(',')
  const suffix = rest[0]?.replace(/[.\s]/g, '').toLowerCase() ?? ''
  return rest.length === 0 || SUFFIXES.has(suffix) ? name.trim() : `${rest.join(',').trim()} ${last.trim()}`.trim()
}
