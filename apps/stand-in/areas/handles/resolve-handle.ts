import type { PGlite } from '@electric-sql/pglite'
import type { Handle, HandleOutcome, IdentityCandidate, IdentityHandleView } from '@zenqo/contracts/identity-handles.ts'
import type { Owner } from '../../sample/world/owner.ts'

export type Reader = Pick<PGlite, 'query'>

/** `contact_identities.resolution`. "pending" leaves the outcome to the rules below; the user decided the others. */
export type Resolution = 'pending' | 'linked' | 'different' | 'not_person' | 'self'

interface Facts {
  identity_id: string | null
  resolution: Resolution | null
  revision: string
  contact_id: string | null
  comparison_id: string | null
  candidates: IdentityCandidate[]
  /** The name in the newest mail from the address. */
  presented_name: string | null
}

const ROLE_ADDRESS = /^(no-?reply|hello|team|news|letter|reports|tickets|invitations|support|info|billing)@/

/** $1: the user; $2 and $3: the handle. */
const FACTS_SQL = `
  SELECT i.id AS identity_id, i.resolution, COALESCE(i.revision, 0)::text AS revision, r.id AS comparison_id,
    (SELECT id FROM contacts WHERE user_id = $1 AND NOT is_archived AND (id = i.contact_id OR ($2::text = 'email'
      AND (primary_email = $3::text OR work_email = $3::text OR personal_email = $3::text)))
      ORDER BY id = i.contact_id DESC, created_at LIMIT 1) AS contact_id,
    to_jsonb(ARRAY(
      SELECT jsonb_build_object('contactId', c.id, 'fullName', c.full_name, 'title', c.current_title, 'isSelf', c.is_self,
        'company', c.current_company_name, 'location', c.location_name, 'photoUrl', c.photo_url, 'linkedinUrl', c.linkedin_url)
      FROM jsonb_array_elements_text(r.candidate_ids) WITH ORDINALITY AS candidate (id, place)
      JOIN contacts AS c ON c.id = candidate.id::uuid AND NOT c.is_archived ORDER BY place)) AS candidates,
    (SELECT from_name FROM mailbox_messages WHERE user_id = $1 AND from_email = $3::text
      ORDER BY received_at DESC LIMIT 1) AS presented_name
  FROM (SELECT) AS handle
  LEFT JOIN contact_identities AS i ON i.user_id = $1 AND i.channel = $2::text AND i.identifier = $3::text
  LEFT JOIN identity_review_items AS r ON r.user_id = $1 AND r.channel = $2::text AND r.identifier = $3::text AND r.status = 'open'`

function outcomeOf(facts: Facts, value: string, owner: Owner): HandleOutcome {
  if (facts.resolution === 'self' || [owner.work.email, owner.personal.email, owner.phone].includes(value))
    return 'self'
  if (facts.resolution === 'not_person') return 'not_person'
  if (facts.contact_id) return 'contact'
  if (facts.candidates.length > 0) return 'probable'
  if (ROLE_ADDRESS.test(value)) return 'not_person'
  return facts.presented_name || facts.identity_id ? 'person' : 'unknown'
}

/** Whom a normalised handle belongs to. */
export async function resolveHandle(reader: Reader, owner: Owner, handle: Handle): Promise<IdentityHandleView> {
  const facts = (await reader.query<Facts>(FACTS_SQL, [owner.userId, handle.channel, handle.value])).rows[0]!
  const outcome = outcomeOf(facts, handle.value, owner)
  return {
    handle,
    outcome,
    contactId: outcome === 'contact' ? facts.contact_id : null,
    person: facts.identity_id ? { id: facts.identity_id, displayName: facts.presented_name, handles: [handle] } : null,
    candidates: outcome === 'probable' ? facts.candidates : [],
    comparisonId: facts.comparison_id,
    decidedBy: (facts.resolution ?? 'pending') === 'pending' ? 'zenqo' : 'you',
    revision: facts.revision,
  }
}
