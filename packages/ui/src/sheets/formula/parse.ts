/*
 * Turns the tokens of a formula into a tree. The functions share one cursor that only moves
 * forward, so each token must be consumed once and in order. Those that need a nested expression
 * are generators, which yield it to runTask and resume with its tree. Where a part is undefined,
 * the tree around it is undefined too.
 */
import { PREC } from './operators'
import { runTask, type Step, type Task } from './task'
import type { Reference, Token } from './tokenize'
import type { CellValue } from './values'

export type Tree =
  | { kind: 'literal'; value: CellValue }
  | Reference
  | { kind: 'unary'; op: string; operand: Tree }
  | { kind: 'binary'; op: string; left: Tree; right: Tree }
  | { kind: 'call'; name: string; args: Tree[] }

/** Undefined if the tokens do not fit the grammar. */
type Parsed = Tree | undefined

interface Cursor {
  tokens: Token[]
  at: number
}

/** Parses by precedence climbing. */
export const parse = (tokens: Token[]): Parsed => {
  const cursor = { tokens, at: 0 }
  const tree = runTask(expression(cursor, 0))
  // Leftover tokens are a failure as well: "1 2" stops after the first number.
  return cursor.at === tokens.length ? tree : undefined
}

/** Higher than the precedence of any binary operator: a sign applies only to the term after it. */
const SIGN_LEVEL = 6

const accept = (cursor: Cursor, kind: Token['kind']): boolean => {
  const found = cursor.tokens[cursor.at]?.kind === kind
  if (found) cursor.at++
  return found
}

function* expression(cursor: Cursor, level: number): Task<Parsed> {
  let left = yield primary(cursor)
  while (left) {
    // The source of a text token includes its quotes, so the text "+" is not taken for an
    // operator.
    const op = cursor.tokens[cursor.at]?.source ?? ''
    if (op === '%') {
      cursor.at++
      left = { kind: 'unary', op, operand: left }
      continue
    }
    const precedence = PREC.get(op)
    if (precedence === undefined || precedence < level) break
    cursor.at++
    // The same level groups ^ to the right: 2^3^2 is 2^9 = 512. One level higher groups the others
    // to the left: 10-4-3 is 6-3 = 3.
    const right: Parsed = yield expression(cursor, op === '^' ? precedence : precedence + 1)
    left = right && { kind: 'binary', op, left, right }
  }
  return left
}

const primary = (cursor: Cursor): Step<Parsed> => {
  const token = cursor.tokens[cursor.at++]
  if (token?.kind === 'literal' || token?.kind === 'ref') return token
  if (token?.kind === '(') return bracketed(cursor)
  if (token?.source === '+' || token?.source === '-') return signed(cursor, token.source)
  if (token?.kind !== 'name') return undefined
  if (accept(cursor, '(')) return call(cursor, token.name)
  const isBoolean = token.name === 'TRUE' || token.name === 'FALSE'
  // An unknown name without a bracket still parses; the error is its value.
  return { kind: 'literal', value: isBoolean ? token.name === 'TRUE' : { error: '#NAME?' } }
}

function* bracketed(cursor: Cursor): Task<Parsed> {
  const inner = yield expression(cursor, 0)
  return accept(cursor, ')') ? inner : undefined
}

function* signed(cursor: Cursor, op: string): Task<Parsed> {
  // A % is still taken in here, but ^ is not: -2^2 is (-2)^2 = 4.
  const operand = yield expression(cursor, SIGN_LEVEL)
  return operand && { kind: 'unary', op, operand }
}

function* call(cursor: Cursor, name: string): Task<Parsed> {
  const args: Tree[] = []
  if (accept(cursor, ')')) return { kind: 'call', name, args }
  do {
    const arg = yield expression(cursor, 0)
    // An empty argument, as in IF(A1,,2), makes the whole formula fail.
    if (!arg) return undefined
    args.push(arg)
  } while (accept(cursor, ','))
  return accept(cursor, ')') ? { kind: 'call', name, args } : undefined
}
