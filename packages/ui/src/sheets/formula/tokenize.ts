/*
 * Cuts the text of a formula into tokens, for the parser and for code that rewrites references.
 * The first character decides between brackets, separators, operators and texts; otherwise number,
 * reference and name are tried in that order. Each source must be an exact slice of the text,
 * since the walk advances by its length and rewriting cuts the formula at these places.
 */
import { type Area, areaBetween, parseRef } from './refs'

export interface Reference {
  kind: 'ref'
  /** Undefined for the formula's own tab. */
  tab: string | undefined
  /** Undefined if a corner is no cell, such as A0. */
  area: Area | undefined
  /** Written with two corners, as in "A1:B2". */
  isRange: boolean
}

/** `source` is the token as typed, without the white space before it. */
export type Token = { source: string; start: number } & (
  | { kind: 'literal'; value: number | string }
  | Reference
  | { kind: 'name'; name: string }
  | { kind: 'operator' | '(' | ')' | ',' }
)

/**
 * The lookahead leaves LOG10( to NAME, so that it is a function and not a cell. It also stops
 * A1234567 from being read as a cell with the first six digits.
 */
const CELL = String.raw`(\$?[A-Za-z]{1,3}\$?\d{1,6})(?![\p{L}\d_(])`
const REFERENCE = new RegExp(String.raw`(?:'((?:[^']|'')+)'!|([\p{L}\p{N}_]+)!)?${CELL}(?::${CELL})?`, 'uy')
const TEXT = /"(?:[^"]|"")*"/y
const NUMBER = /(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/iy
const NAME = /[A-Za-z_][\w.]*/y
const OPERATOR = /<>|<=|>=|./y

/** Undefined if the text contains something that is no token. */
export const tokenize = (text: string): Token[] | undefined => {
  const tokens: Token[] = []
  let at = 0
  while (at < text.length) {
    if (text.charAt(at).trim() === '') {
      at++
      continue
    }
    const token = tokenAt(text, at)
    if (!token) return undefined
    tokens.push(token)
    at += token.source.length
  }
  return tokens
}

const matchAt = (pattern: RegExp, text: string, at: number) => {
  // The patterns are sticky and shared, so each match must set its own start; otherwise it would
  // begin where the last one ended.
  pattern.lastIndex = at
  return pattern.exec(text)
}

const tokenAt = (text: string, start: number): Token | undefined => {
  const char = text.charAt(start)
  if (char === '(' || char === ')') return { kind: char, source: char, start }
  // A semicolon separates arguments like a comma: the parser looks only at the kind.
  if (char === ',' || char === ';') return { kind: ',', source: char, start }
  if ('+-*/^&=<>%'.includes(char))
    return { kind: 'operator', source: matchAt(OPERATOR, text, start)?.[0] ?? char, start }
  if (char === '"') {
    const source = matchAt(TEXT, text, start)?.[0]
    if (!source) return undefined
    return { kind: 'literal', source, start, value: source.slice(1, -1).replaceAll('""', '"') }
  }
  const number = matchAt(NUMBER, text, start)?.[0]
  if (number) return { kind: 'literal', source: number, start, value: Number(number) }
  // Must come before NAME, which would also match A1.
  const reference = matchAt(REFERENCE, text, start)
  if (reference) return referenceOf(reference)
  const name = matchAt(NAME, text, start)?.[0]
  return name ? { kind: 'name', source: name, start, name: name.toUpperCase() } : undefined
}

const referenceOf = (match: RegExpExecArray): Token => {
  const [source, quotedTab, bareTab, firstCorner = '', secondCorner] = match
  // A0 fits CELL but not parseRef. It stays a reference without an area, so the formula can still
  // be tokenized.
  const from = parseRef(firstCorner)
  const to = secondCorner ? parseRef(secondCorner) : from
  return {
    kind: 'ref',
    source,
    start: match.index,
    tab: quotedTab?.replaceAll("''", "'") ?? bareTab,
    area: from && to && areaBetween(from, to),
    isRange: secondCorner !== undefined,
  }
}
