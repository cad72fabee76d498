import { createHash } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import type { SecretValue } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { hashOf } from './bucket'
import { SecretScanner } from './secret-scanner'
import { StreamRedactor } from './stream-redactor'

const text = (value: string, name = 'a'): SecretValue => ({ name, field: 'KEY', type: 'text', value })
const file = (content: string | Buffer): SecretValue => ({
  ...text(Buffer.from(content).toString('base64')),
  type: 'file',
})
const redact = (output: string, ...values: SecretValue[]) => new SecretScanner(values).redact(output).text
const noise = (size: number) => createHash('shake256', { outputLength: size }).update('seed').digest()
const MARKER = '[비밀:a.KEY]'

test('the hash wraps at 32 bits', () => {
  expect(hashOf('abc')).toBe(-1156378894)
})

test.each([
  ['plain', 'p"w\n한?>?~~'],
  ['base64', 'cCJ3Cu2VnD8+P35+'],
  ['base64url', 'cCJ3Cu2VnD8-P35-'],
  ['hex', '7022770aed959c3f3e3f7e7e'],
  ['upper-case hex', '7022770AED959C3F3E3F7E7E'],
  ['percent-encoded', 'p%22w%0A%ED%95%9C%3F%3E%3F~~'],
  ['JSON', 'p\\"w\\n한?>?~~'],
])('a text is hidden in its %s form', (_, form) => {
  expect(redact(`${form} and ${form}`, text('p"w\n한?>?~~'))).toBe(`${MARKER} and ${MARKER}`)
})

test('nothing of a text shows in the base64 or the address that holds it', () => {
  const value = 's3cret/v@lue!'
  for (const [before, after] of ['', 'a:', 'ab:', 'abc:'].flatMap((one) => [
    [one, ''],
    [one, ':'],
  ])) {
    const shown = redact(btoa(`${before}${value}${after}`), text(value))
    expect(shown, `${before}…${after}`).toMatch(/^.{0,6}\[비밀:a\.KEY\].{0,4}$/)
  }
  expect(redact('postgres://me:s3cret/v%40lue%21@db', text(value))).toBe(`postgres://me:${MARKER}@db`)
})

test('a text is found from 8 characters on', () => {
  expect(new SecretScanner([text('1234567')]).empty).toBe(true)
  expect(redact('12345678 MTIzNDU2Nzg= MTIzNDU2Nzg', text('12345678'))).toBe(`${MARKER} ${MARKER} ${MARKER}`)
})

test('the longer of two values wins, and a shared one belongs to the first item', () => {
  const scanner = new SecretScanner([text('abcdefgh'), text('xxabcdefghxx', 'b'), text('xxabcdefghxx', 'c')])
  expect(scanner.find('abcdefgh xxabcdefghxx')).toEqual({ name: 'b', field: 'KEY' })
  expect(scanner.find('abcdefg-h')).toBeNull()
  expect(scanner.redact('abcdefghxxabcdefghxx.')).toEqual({ text: `${MARKER}[비밀:b.KEY].`, n: 2 })
})

test('the long lines of a text file are hidden, and a file of one line counts as a text', () => {
  const lines = file('{\r\n  "id": 12345,\r\n  "key": "0123456789abc"  \r\n}')
  expect(redact('"id": 12345, "key": "0123456789abc"', lines)).toBe(`"id": 12345, ${MARKER}`)
  expect(redact('key=abcdef123456', file('\nabcdef123456\n'))).toBe(`key=${MARKER}`)
})

test('the frame of a key file is no secret: code that reads such files is full of it', () => {
  const frame = '-----BEGIN PRIVATE KEY-----'
  const key = file(`${frame}\nMIGTAgEAMBMGByqGSM49\n-----END PRIVATE KEY-----\n`)
  expect(redact(`if (text.startsWith("${frame}"))`, key)).toContain(frame)
  expect(redact(`${frame}\nMIGTAgEAMBMGByqGSM49`, key)).toBe(`${frame}\n${MARKER}`)
})

test('only the padding of an encoded file stays readable, whatever its size', () => {
  for (let size = 6; size < 160; size++) {
    const bytes = noise(size)
    const forms = (['base64', 'base64url', 'hex'] as const).map((encoding) => bytes.toString(encoding))
    for (const form of [...forms, bytes.toString('base64').replaceAll('=', '')]) {
      expect(redact(`<${form}>`, file(bytes)).replaceAll('=', ''), `${size} bytes`).toBe(`<${MARKER}>`)
    }
  }
})

/** Redacts the text in chunks of `size` and returns the output without markers and padding. */
const leftReadable = (output: string, scanner: SecretScanner, size: number) => {
  const stream = new StreamRedactor(scanner)
  let passed = ''
  for (let at = 0; at < output.length; at += size) passed += stream.push(output.slice(at, at + size))
  return (passed + stream.end()).replaceAll(MARKER, '').replaceAll('=', '')
}

test.each([
  ['base64', 76],
  ['base64', 64],
  ['hex', 60],
] as const)('%s is hidden in lines of %i characters', (encoding, width) => {
  for (let size = 8; size < 200; size++) {
    const bytes = noise(size)
    const token = bytes.toString('base64').slice(0, size)
    for (const [value, content] of [
      [text(token), Buffer.from(token)],
      [file(bytes), bytes],
    ] as const) {
      const lines = content.toString(encoding).match(new RegExp(`.{1,${width}}`, 'g')) ?? []
      const left = leftReadable(`<${lines.join('\n')}\n>`, new SecretScanner([value]), 50)
      expect(left, `a ${value.type} of ${size} bytes`).toBe('<\n>')
    }
  }
})

test.each(['base64', 'hex'] as const)(
  "a text file's lines leave no gaps in the %s of the whole",
  (encoding) => {
    const lines =
      noise(600)
        .toString('base64')
        .match(/.{1,64}/g) ?? []
    const content = Buffer.from(
      ['-----BEGIN KEY-----', ...lines, 'pin: 4711', '-----END KEY-----'].join('\n'),
    )
    const scanner = new SecretScanner([file(content)])
    for (const size of [1, 7, 100, 333, 10_000]) {
      expect(leftReadable(`<${content.toString(encoding)}>`, scanner, size), `chunks of ${size}`).toBe('<>')
    }
  },
)

test('a file of one very long line is hidden without holding all of it back', () => {
  const line = noise(60_000)
    .toString('hex')
    .slice(0, 4096 * 20 + 3)
  const scanner = new SecretScanner([file(line)])
  expect(scanner.longest).toBeLessThan(20_000)
  expect(leftReadable(`<${line}>`, scanner, 10_000)).toBe('<>')
})

test('a large file is prepared in slices, and is found also before that is done', async () => {
  const bytes = noise(300_000)
  const scanner = new SecretScanner([file(bytes)])
  let prepared = false
  const preparing = scanner.prepare().then(() => {
    prepared = true
  })
  await setImmediate()
  expect(prepared).toBe(false)
  expect(scanner.find(bytes.subarray(-100).toString('hex').toUpperCase())).not.toBeNull()
  await preparing
})

test('a value that cannot be read for a moment is not left out', async () => {
  const { value, ...rest } = text('s3cret-value')
  const read = vi.fn(() => value)
  read.mockImplementationOnce(() => {
    throw new Error('locked')
  })
  const scanner = new SecretScanner([
    {
      ...rest,
      get value() {
        return read()
      },
    },
  ])
  expect(() => scanner.whenSearchable()).toThrow('locked')
  await scanner.whenSearchable()
  expect(scanner.redact('s3cret-value').text).toBe(MARKER)
})

test('a stream hides its values wherever its chunks are cut', () => {
  const scanner = new SecretScanner([text('s3cret-value')])
  const output = `${'.'.repeat(30)}s3cret-value, czNjcmV0LXZhbHVl and 7333637265742d76616c7565`
  for (let size = 1; size <= output.length; size++) {
    const stream = new StreamRedactor(scanner)
    let passed = ''
    for (let at = 0; at < output.length; at += size) passed += stream.push(output.slice(at, at + size))
    expect(passed + stream.end()).toBe(`${'.'.repeat(30)}${MARKER}, ${MARKER} and ${MARKER}`)
    expect(stream.redacted).toBe(3)
  }
})

test('without values a stream holds nothing back', () => {
  const stream = new StreamRedactor(new SecretScanner([]))
  expect([stream.push('abc'), stream.end()]).toEqual(['abc', ''])
})
