import { isUtf8 } from 'node:buffer'
import type { SecretValue } from '@pelmoria/contract'

/** Anything shorter would turn up in harmless text. */
export const MIN_FORM = 8
const MIN_FILE_LINE = 16
const MAX_FILE_LINE = 4096
const CHUNK = 48

/** Every way in which a program or an agent is likely to write the value. */
export const formsOf = ({ type, value }: Pick<SecretValue, 'type' | 'value'>): string[] => {
  const forms = type === 'text' ? textForms(value) : fileForms(Buffer.from(value, 'base64'))
  return forms.filter((form) => form.length >= MIN_FORM)
}

const textForms = (text: string): string[] =>
  text.length < MIN_FORM ? [] : bytesSpellings(Buffer.from(text))

const fileForms = (bytes: Buffer): string[] => [...fileLines(bytes).flatMap(textForms), ...fileChunks(bytes)]

const encodings = (bytes: Buffer): string[] => {
  const base64 = bytes.toString('base64')
  const hex = bytes.toString('hex')
  return [
    ...new Set([base64, base64.replace(/==?$/, ''), bytes.toString('base64url'), hex, hex.toUpperCase()]),
  ]
}

const bytesSpellings = (bytes: Buffer): string[] => {
  const text = bytes.toString()
  return [...encodings(bytes), text, encodeURIComponent(text), JSON.stringify(text).slice(1, -1)]
}

/** Short lines among others are mostly syntax, but a file's only line is its secret. */
const fileLines = (bytes: Buffer): string[] => {
  if (!isUtf8(bytes)) return []
  const lines = bytes
    .toString()
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  if (lines.length === 1) return lines
  return [...new Set(lines)].filter(({ length }) => length >= MIN_FILE_LINE && length <= MAX_FILE_LINE)
}

const fileChunks = (bytes: Buffer): string[] => encodings(bytes).flatMap(chunks)

/** The full chunks, and one form from the last of them to the end, so that no remainder stays readable. */
const chunks = (text: string): string[] => {
  const count = Math.floor(text.length / CHUNK)
  const full = Array.from({ length: count }, (_, index) => text.slice(index * CHUNK, (index + 1) * CHUNK))
  return [...full, text.slice(Math.max(0, count - 1) * CHUNK)]
}
