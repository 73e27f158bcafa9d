import { expect, test } from 'vitest'
import { REDACTED_PATHS } from './censor-paths.ts'
import { createLogger, resolveLevel, type LogRecord } from './logger.ts'

function capture() {
  const records: LogRecord[] = []
  return { records, logger: createLogger({ now: () => 7, destination: record => records.push(record) }) }
}

test('a record carries its fields, without credentials and personal data', () => {
  const { records, logger } = capture()
  logger.debug('too.quiet')
  logger.child({ window: 2, apiKey: 'k' }).info('mail.sent', {
    password: 7,
    hasToken: true,
    sessionToken: null,
    url: '/x?sig=a1',
    thread: { subject: 'Lunch', people: [{ email: 'a@b.c', id: 1 }] },
  })
  expect(records).toEqual([
    {
      level: 'info',
      time: 7,
      msg: 'mail.sent',
      window: 2,
      apiKey: '[redacted]',
      password: '[redacted]',
      hasToken: true,
      sessionToken: null,
      url: '/x?sig=[redacted]',
      thread: { subject: '[redacted]', people: [{ email: '[redacted]', id: 1 }] },
    },
  ])
  expect(REDACTED_PATHS).toHaveLength(196)
})

test('an error keeps its code and its causes, and nothing else that hangs on it', () => {
  const { records, logger } = capture()
  const cause = Object.assign(new Error('row with secret=abc'), { params: ['Ann'] })
  logger.error('query.failed', Object.assign(new Error('revoked', { cause }), { code: 'LOCAL_DB_SCOPE_REVOKED' }))
  expect(records).toEqual([
    {
      level: 'error',
      time: 7,
      msg: 'query.failed',
      err: {
        name: 'Error',
        message: 'revoked',
        code: 'LOCAL_DB_SCOPE_REVOKED',
        stack: expect.any(String),
        cause: { name: 'Error', message: 'row with secret=[redacted]', stack: expect.not.stringContaining('abc') },
      },
    },
  ])
})

test('odd values never break a call', () => {
  const { records, logger } = capture()
  const circle: Record<string, unknown> = { big: 1n }
  circle['self'] = circle
  const deep = Array.from({ length: 20 }).reduce<object>(inner => ({ inner }), {})
  const closed = new Proxy({}, { ownKeys: () => assertNever() })
  const looped = new Error('loop')
  looped.cause = looped
  logger.warn('odd', { circle, deep, closed })
  logger.error('odd', looped)
  logger.error('odd', { big: 1n })
  logger.error('odd', undefined)
  expect(records[0]).toMatchObject({ circle: { big: 1n, self: '[circular]' }, closed: '[unreadable]' })
  expect(JSON.stringify(records[0]?.['deep']).match(/inner/g)).toHaveLength(15)
  expect(JSON.stringify(records[0]?.['deep'])).toContain('[depth limit]')
  expect(records.slice(2).map(record => record['err'])).toEqual([{ message: '{"big":"1"}' }, { message: 'undefined' }])
})

const assertNever = (): never => {
  throw new Error('closed')
}

test('production windows write only warnings and errors', () => {
  expect((['trace', 'debug', 'info', 'warn', 'error'] as const).map(level => resolveLevel(level, true))).toEqual([
    'warn',
    'warn',
    'warn',
    'warn',
    'error',
  ])
  expect(resolveLevel('debug', false)).toBe('debug')
})
