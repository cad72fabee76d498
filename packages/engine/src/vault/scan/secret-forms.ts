import { isUtf8 } from 'node:buffer'
import { type SecretValue, VAULT_TEXT_MAX } from '@pelmoria/contract'

/** The shortest form that is searched for. Shorter ones would also occur in harmless text. */
export const MIN_FORM = 8
const MIN_FILE_LINE = 16
const MAX_FILE_LINE = 4096
const CHUNK = 48

/** The first and last line of key files. They are always the same, and also occur in code that reads such files. */
const KEY_FRAME = /^-----(?:BEGIN|END) [^-]+-----$/

/** The line lengths of common programs: `base64`, `openssl base64` and `xxd -p`. */
const LINE_WIDTHS = [
  ['base64', 76],
  ['base64', 64],
  ['hex', 60],
] as const

/** All forms in which a program or an agent is likely to write the value. A large file has some 100,000. */
export function* formsOf({ type, value }: Pick<SecretValue, 'type' | 'value'>): Generator<string> {
  if (type === 'text') return yield* new Set([...textForms(value), ...formsWithin(value)])
  const bytes = Buffer.from(value, 'base64')
  for (const line of fileLines(bytes)) yield* textForms(line)
  for (const encoded of encodings(bytes)) yield* chunks(encoded, CHUNK)
  for (const [encoding, width] of LINE_WIDTHS) {
    const encoded = bytes.toString(encoding)
    if (encoded.length > width) yield* wrappedLines(encoded, width)
  }
}

const textForms = (text: string): Iterable<string> =>
  text.length < MIN_FORM ? [] : new Set(bytesSpellings(Buffer.from(text)))

/** The forms that the value takes within a longer encoded text, such as a header for basic authentication or a URL. */
const formsWithin = (text: string): string[] => {
  if (text.length < MIN_FORM) return []
  const bytes = Buffer.from(text)
  // The base64 form depends on how many bytes come before the value. Characters that also encode neighbouring bytes are
  // left out.
  const inBase64 = [0, 1, 2].map((before) =>
    Buffer.concat([Buffer.alloc(before), bytes])
      .toString('base64')
      .slice(Math.ceil((before * 4) / 3), Math.floor(((before + bytes.length) * 4) / 3)),
  )
  const inAddress = encodeURIComponent(text).replace(
    /[!'()*]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return [
    ...inBase64,
    ...inBase64.map((part) => part.replaceAll('+', '-').replaceAll('/', '_')),
    inAddress,
    inAddress.replaceAll('%2F', '/'),
  ]
}

/** Yields one encoding at a time: each takes long for a large file, and the scanner pauses in between. */
function* encodings(bytes: Buffer): Generator<string> {
  const base64 = bytes.toString('base64')
  yield base64
  if (base64.endsWith('=')) yield base64.replace(/=+$/, '')
  yield bytes.toString('base64url')
  const hex = bytes.toString('hex')
  yield hex
  yield hex.toUpperCase()
}

const bytesSpellings = (bytes: Buffer): string[] => {
  const text = bytes.toString()
  return [
    ...encodings(bytes),
    ...LINE_WIDTHS.map(([encoding, width]) => wrapLines(bytes.toString(encoding), width)),
    text,
    encodeURIComponent(text),
    JSON.stringify(text).slice(1, -1),
  ]
}

const wrapLines = (text: string, width: number): string => {
  const lines: string[] = []
  for (let at = 0; at < text.length; at += width) lines.push(text.slice(at, at + width))
  return lines.join('\n')
}

/**
 * Each line with its line break. The last two lines are one form, because a short last line alone would not be found.
 */
function* wrappedLines(text: string, width: number): Generator<string> {
  const last = Math.ceil(text.length / width) - 1
  const line = (index: number) => text.slice(index * width, (index + 1) * width)
  for (let index = 0; index < last; index++) yield `${line(index)}\n`
  yield `${line(last - 1)}\n${line(last)}`
}

/**
 * The lines that may be secrets. Short lines of a longer file are mostly syntax. If a file has only one line, that is
 * the secret.
 */
const fileLines = (bytes: Buffer): string[] => {
  if (!isUtf8(bytes)) return []
  const lines = bytes
    .toString()
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  if (lines.length === 1) return lines.flatMap(linePieces)
  return lines.filter(
    (line) => line.length >= MIN_FILE_LINE && line.length <= MAX_FILE_LINE && !KEY_FRAME.test(line),
  )
}

/** Splits long lines, because the stream redactor buffers as much text as the longest form. */
const linePieces = (line: string): string[] => {
  if (line.length <= VAULT_TEXT_MAX) return [line]
  const pieces = line.match(new RegExp(`.{1,${MAX_FILE_LINE}}`, 'gsu')) ?? []
  return [...pieces, pieces.slice(-2).join('')] // the last piece alone may be too short to be searched for
}

/**
 * Yields all full chunks, and then the last one again with the remainder, which alone may be too short to be searched
 * for.
 */
function* chunks(text: string, size: number): Generator<string> {
  if (text.length < MIN_FORM) return
  const count = Math.floor(text.length / size)
  for (let index = 0; index < count; index++) yield text.slice(index * size, (index + 1) * size)
  yield text.slice(Math.max(0, count - 1) * size)
}
