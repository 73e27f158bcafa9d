import { createHash, generateKeyPairSync, sign } from 'node:crypto'

export interface OwnCertificate {
  key: string
  certificate: string
  /** By this a browser is told to trust the key. */
  fingerprint: string
}

const SEQUENCE = 0x30
const SET = 0x31
const INTEGER = 0x02
const BITS = 0x03
const OBJECT = 0x06
const TEXT = 0x0c
const TIME = 0x17

const ECDSA_WITH_SHA256 = field(SEQUENCE, field(OBJECT, '2a8648ce3d040302'))
const COMMON_NAME = field(OBJECT, '550403')

/** A new key and its certificate, signed by itself: enough for a browser that knows the fingerprint. */
export function createOwnCertificate(): OwnCertificate {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' })
  const subjectKey = publicKey.export({ type: 'spki', format: 'der' })
  const name = field(SEQUENCE, field(SET, field(SEQUENCE, COMMON_NAME, field(TEXT, Buffer.from('localhost')))))
  const validity = field(SEQUENCE, time('200101'), time('491231'))
  const content = field(SEQUENCE, field(INTEGER, '01'), ECDSA_WITH_SHA256, name, validity, name, subjectKey)
  const signature = field(BITS, '00', sign('sha256', content, privateKey))
  const certificate = field(SEQUENCE, content, ECDSA_WITH_SHA256, signature)
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    certificate: `-----BEGIN CERTIFICATE-----\n${inLines(certificate)}\n-----END CERTIFICATE-----\n`,
    fingerprint: createHash('sha256').update(subjectKey).digest('base64'),
  }
}

const inLines = (bytes: Buffer) => bytes.toString('base64').replace(/.{64}/g, '$&\n')

function time(date: string) {
  return field(TIME, Buffer.from(`${date}000000Z`))
}

/** A field as certificates are written: its type, its length, its content. */
function field(type: number, ...parts: (Buffer | string)[]): Buffer {
  const content = Buffer.concat(parts.map(part => (typeof part === 'string' ? Buffer.from(part, 'hex') : part)))
  const { length } = content
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff]
  return Buffer.concat([Buffer.from([type, ...size]), content])
}
