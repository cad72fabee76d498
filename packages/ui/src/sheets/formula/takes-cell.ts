import { tokenize } from './tokenize'

/** Whether a cell reference can follow the typed text: in a formula after an operator, a comma or an open bracket. */
export const takesCell = (text: string): boolean => {
  const tokens = text.startsWith('=') ? tokenize(text.slice(1)) : undefined
  const last = tokens?.at(-1)
  if (!last) return tokens !== undefined
  return last.kind === 'operator' ? last.source !== '%' : last.kind === '(' || last.kind === ','
}
