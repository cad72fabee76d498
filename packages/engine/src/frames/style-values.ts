/*
 * Checks style edits and writes them into an inline style. An unknown value becomes a StyleEdit
 * only if every property is a known key and every value matches that key's pattern in full.
 * Writing is a separate step: the old style is split into declarations, those for the edited
 * properties are dropped, and the new ones are appended. That step does no checking of its own.
 */
import { isRecord, STYLE_KEYS, type StyleEdit, type StyleKey } from '@pelmoria/contract'

const MAX_VALUE_LENGTH = 80
/**
 * The unit is required: `12.5rem` and `0px` match, a bare `0` does not.
 */
const LENGTH = '\\d{1,4}(?:\\.\\d{1,3})?(?:px|em|rem|%)'
const VARIABLE = 'var\\(--[a-z0-9-]{1,64}\\)'

/**
 * Without the group, `^` would bind only to the first shape and `$` only to the last.
 */
const oneOf = (...shapes: string[]): RegExp => new RegExp(`^(?:${shapes.join('|')})$`)

const POSITION = oneOf('auto', `-?${LENGTH}`, VARIABLE)
const EXTENT = oneOf('auto', LENGTH, VARIABLE)

const STYLE_VALUES: Record<StyleKey, RegExp> = {
  'font-size': oneOf(LENGTH, VARIABLE),
  'font-weight': oneOf('normal', 'bold', 'bolder', 'lighter', '[1-9]00', VARIABLE),
  'font-style': oneOf('normal', 'italic', 'oblique'),
  'text-align': oneOf('left', 'right', 'center', 'justify', 'start', 'end'),
  'line-height': oneOf('normal', '\\d{1,2}(?:\\.\\d{1,3})?', LENGTH, VARIABLE),
  'letter-spacing': oneOf('normal', `-?${LENGTH}`, VARIABLE),
  // Literal colours are not allowed: colours come from the design tokens.
  color: oneOf(VARIABLE, 'inherit', 'currentcolor'),
  left: POSITION,
  top: POSITION,
  width: EXTENT,
  height: EXTENT,
}

const isAllowed = ([name, value]: [string, unknown]): boolean => {
  // The lookup narrows the name to a StyleKey, so an inherited name such as `constructor` never
  // indexes STYLE_VALUES.
  const key = STYLE_KEYS.find((known) => known === name)
  return (
    !!key && typeof value === 'string' && value.length <= MAX_VALUE_LENGTH && STYLE_VALUES[key].test(value)
  )
}

/** Null if there is no property, or if any property or value is not allowed. */
export const styleOf = (value: unknown): StyleEdit | null => {
  const entries = isRecord(value) ? Object.entries(value) : []
  return entries.length > 0 && entries.every(isAllowed) ? Object.fromEntries(entries) : null
}

/** Splits an inline style at the semicolons outside quotes and parentheses. */
const declarationsOf = (style: string): string[] => {
  const declarations: string[] = []
  let [start, depth, quote] = [0, 0, '']
  for (let at = 0; at < style.length; at++) {
    const sign = style[at]
    // Skips the escaped character too, so `\;` does not split and `\"` does not end a string.
    if (sign === '\\') at++
    else if (quote) quote = sign === quote ? '' : quote
    else if (sign === '"' || sign === "'") quote = sign
    else if (sign === '(') depth++
    else if (sign === ')') depth = Math.max(0, depth - 1)
    else if (sign === ';' && depth === 0) {
      declarations.push(style.slice(start, at))
      start = at + 1
    }
  }
  // The last declaration needs no semicolon. `a: url(x;y); b: 1;` gives two entries, as the empty
  // rest is dropped.
  return [...declarations, style.slice(start)].map((declaration) => declaration.trim()).filter(Boolean)
}

const propertyOf = (declaration: string): string => (declaration.split(':', 1)[0] ?? '').trim().toLowerCase()

/** Sets the properties in an inline style. They come last, and replace earlier values. */
export const withDeclarations = (style: string, values: Record<string, string>): string =>
  [
    ...declarationsOf(style).filter((declaration) => !Object.hasOwn(values, propertyOf(declaration))),
    ...Object.entries(values).map(([name, value]) => `${name}: ${value}`),
  ].join('; ')
