import { parse } from '../formula/parse'
import { type Token, tokenize } from '../formula/tokenize'

/**
 * The default second arguments of functions. They are optional here, but spreadsheet programs cannot compute a workbook
 * without them.
 */
const SECOND_ARGUMENTS = new Map(Object.entries({ IFERROR: '""', ROUND: '0', ROUNDUP: '0', ROUNDDOWN: '0' }))

/**
 * Converts a formula to the syntax of workbooks. Undefined if it cannot be parsed. `names` maps each tab's name in
 * lower case to its name in the workbook.
 */
export const workbookFormula = (formula: string, names: Map<string, string>): string | undefined => {
  const tokens = tokenize(formula)
  if (!tokens || !parse(tokens)) return undefined
  const brackets = powerBrackets(tokens)
  /** For each open bracket, the default to add if its function has no second argument. */
  const lacking: (string | undefined)[] = []
  let written = ''
  let end = 0
  for (const [at, token] of tokens.entries()) {
    if (token.kind === '(') lacking.push(SECOND_ARGUMENTS.get(tokens[at - 1]?.source.toUpperCase() ?? ''))
    if (token.kind === ',') lacking.splice(-1, 1, undefined)
    const missing = token.kind === ')' && lacking.pop()
    written += formula.slice(end, token.start) + (missing ? `,${missing}` : '')
    written += workbookToken(token, tokens[at + 1], names) + (brackets.get(at) ?? '')
    end = token.start + token.source.length
  }
  return written + formula.slice(end)
}

/** Writes a token as workbooks do. Their files need the prefix "_xlfn." for newer functions. */
const workbookToken = (token: Token, next: Token | undefined, names: Map<string, string>): string => {
  if (token.kind === ',') return ','
  if (token.kind === 'name' && token.name === 'CONCAT' && next?.kind === '(') return '_xlfn.CONCAT'
  if (token.kind === 'ref' && !token.area) return '#REF!'
  const name = token.kind === 'ref' && token.tab && names.get(token.tab.toLowerCase())
  if (!name) return token.source
  return `'${name.replaceAll("'", "''")}'${token.source.slice(token.source.lastIndexOf('!'))}`
}

/**
 * Workbooks compute 2^3^2 as (2^3)^2, and our sheets as 2^(3^2). Returns the brackets that preserve our order, by the
 * token that they follow.
 */
const powerBrackets = (tokens: Token[]): Map<number, string> => {
  const brackets = new Map<number, string>()
  /** For each open bracket, the positions of the "^" in its current chain. */
  const chains: number[][] = [[]]
  /** Brackets a finished chain to the right: a^b^c becomes a^(b^c). `last` is the chain's last token. */
  const endChain = (last: number) => {
    const opening = chains.at(-1)?.splice(0).slice(0, -1) ?? []
    for (const at of opening) brackets.set(at, '(')
    if (opening.length > 0) brackets.set(last, ')'.repeat(opening.length))
  }
  let afterOperand = false
  for (const [at, { kind, source }] of tokens.entries()) {
    const isInfix: boolean = kind === ',' || (kind === 'operator' && source !== '%')
    if (source === '^') chains.at(-1)?.push(at)
    else if (kind === ')' || (isInfix && afterOperand)) endChain(at - 1)
    if (kind === '(') chains.push([])
    if (kind === ')') chains.pop()
    afterOperand = !isInfix && kind !== '('
  }
  endChain(tokens.length - 1)
  return brackets
}
