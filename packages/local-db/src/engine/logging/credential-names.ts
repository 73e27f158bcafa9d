const words = (text: string) => text.trim().split(/\s+/)

/** Names that hold a credential wherever they occur, as `plainName` writes them. */
const CREDENTIAL_KEYS = new Set(
  words(`
    token accesstoken refreshtoken idtoken apikey apisecret password secret clientsecret clientstate codeverifier
    authorization proxyauthorization cookie setcookie cardnumber pan cvv cvc nonce ticket jwt
  `),
)

const CREDENTIAL_ENDINGS = words(`
  token secret password passwd apikey privatekey secretkey sessionkey signingkey accesskey servicerolekey
  encryptionkey credential credentials cookie authorization jwt
`)

/** Short names that mean a credential only in an address. */
const CREDENTIAL_PARAMETERS = new Set(
  words(`
    code tokenhash key sig signature xamzsignature xamzsecuritytoken xamzcredential xgoogsignature xgoogcredential
  `),
)

/** Whether a field's value must not be logged. Counts and flags about a credential may stay. */
export function isCredentialField(key: string, value: unknown) {
  const name = plainName(key)
  if (CREDENTIAL_KEYS.has(name)) return true
  return endsLikeCredential(name) && (typeof value === 'string' || (typeof value === 'object' && value !== null))
}

/** Whether a parameter of an address, as written there, carries a credential. */
export function isCredentialParameter(key: string) {
  const decoded = decodeParameter(key)
  if (decoded === null) return false
  const name = plainName(decoded)
  return CREDENTIAL_KEYS.has(name) || CREDENTIAL_PARAMETERS.has(name) || endsLikeCredential(name)
}

/** The text that a parameter's key or value stands for; null when its escapes are malformed. */
export function decodeParameter(text: string) {
  try {
    return decodeURIComponent(text.replaceAll('+', ' '))
  } catch {
    return null
  }
}

const endsLikeCredential = (name: string) => CREDENTIAL_ENDINGS.some(ending => name.endsWith(ending))

/** `X-Api-Key` and `api_key[0]` are both `apikey`. */
const plainName = (key: string) =>
  key
    .toLowerCase()
    .replace(/\[[^\]]*\]?/g, group => (group.endsWith(']') ? '' : group))
    .replace(/[-_\s]/g, '')
