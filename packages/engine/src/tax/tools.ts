/*
 * Lets an agent read the tax ledger and propose income lines for it. `taxMcpFor` declares the
 * tools and their schemas, while `taxToolHandlers` holds the logic and can be called without a
 * server. A proposal is checked as a whole before its first line is written. Errors are turned
 * into tool results, so that the agent can read why a call was refused.
 */
import type { TaxIncomeFields } from '@pelmoria/contract'
import { errorText } from '../core'
import { type ToolResult, toolError, toolServer, toolTexts } from '../tool-servers'
import { checkIncomeLine, TEXT_MAX, yearOf } from './ledger/checks'
import type { TaxStore } from './ledger/tax-store'
import { TAX_MCP_COPY as COPY, TAX_INSTRUCTIONS, TAX_TOOL_TEXTS } from './texts'

const MAX_LINES = 24
/** Two documents may round the same payment differently, so amounts within this difference count as equal. */
const SAME_PAYMENT_WON = 100
/**
 * Narrower than the 1900 to 2200 that the ledger's own message names. `COPY.badYear` spells out
 * these two limits.
 */
const FIRST_YEAR = 2000
const LAST_YEAR = 2100

interface ToolDeps {
  store(): Promise<TaxStore>
  /** Whether the app is on. It can be switched off during a conversation. */
  installed(): boolean
  now(): number
}

/**
 * Throws at the first bad line, so nothing has been stored by then. Line numbers in the message
 * count from 1.
 */
const checkLines = (lines: unknown): TaxIncomeFields[] => {
  if (!Array.isArray(lines) || lines.length === 0 || lines.length > MAX_LINES) throw new Error(COPY.badInput)
  return lines.map((line, index) => {
    try {
      return checkIncomeLine(line)
    } catch (error) {
      throw new Error(COPY.line(index + 1, errorText(error)))
    }
  })
}

/** Stores the lines that are not in the ledger yet, and returns a text about all of them. */
const storeNewIncomes = (store: TaxStore, lines: TaxIncomeFields[]): string => {
  // Read once, with one query for each different year. It includes unconfirmed lines, so repeating
  // a proposal adds nothing. Lines added below do not join it, so two equal payments within one
  // proposal are both stored.
  const known = [...new Set(lines.map(({ date }) => yearOf(date)))].flatMap((year) => store.incomes(year))
  const notes: string[] = []
  let added = 0
  let skipped = 0
  for (const [index, line] of lines.entries()) {
    const number = index + 1
    // The payer is not compared, because documents may write the same company as 달빛 or (주)달빛. It
    // only decides which note the agent gets.
    const existing = known.find(
      ({ date, gross }) => date === line.date && Math.abs(gross - line.gross) <= SAME_PAYMENT_WON,
    )
    if (existing) {
      skipped++
      const isSame = existing.payer === line.payer && existing.gross === line.gross
      notes.push(isSame ? COPY.dup(number, line) : COPY.similar(number, line, existing))
      continue
    }
    // By now earlier lines may be stored, so a failure becomes a note and the loop goes on.
    // Throwing would hide from the agent what was already added. A failed line is in neither
    // count.
    try {
      store.saveIncome(line, 'ai')
      added++
    } catch (error) {
      notes.push(COPY.line(number, errorText(error)))
    }
  }
  return [COPY.done(added, skipped), ...notes].join('\n')
}

export const taxToolHandlers = (deps: ToolDeps) => {
  const handler =
    <Input>(run: (store: TaxStore, input: Input) => string[]) =>
    async (input: Input): Promise<ToolResult> => {
      // Asked on each call, before the store is requested.
      if (!deps.installed()) return toolError(COPY.notInstalled)
      try {
        return toolTexts(...run(await deps.store(), input))
      } catch (error) {
        return toolError(errorText(error))
      }
    }

  return {
    tax_state: handler((store, input: { year?: number | null }) => {
      const year = input.year ?? new Date(deps.now()).getFullYear()
      if (!Number.isInteger(year) || year < FIRST_YEAR || year > LAST_YEAR) throw new Error(COPY.badYear)
      const state = store.state(year)
      // Without a profile, a second text asks the agent to send the person to the profile form
      // first.
      return [JSON.stringify(state, null, 1), ...(state.profile ? [] : [COPY.noProfile])]
    }),
    tax_propose_income: handler((store, { lines }: { lines?: unknown }) => [
      storeNewIncomes(store, checkLines(lines)),
    ]),
  }
}

export const taxMcpFor = (name: string, deps: ToolDeps) =>
  toolServer(name, TAX_INSTRUCTIONS, ({ tool, z }) => {
    const words = TAX_TOOL_TEXTS
    const handlers = taxToolHandlers(deps)
    const year = z.number().int().min(FIRST_YEAR).max(LAST_YEAR).optional().describe(words.year)
    // The pattern checks only the form of a date. A day such as 2025-02-30 passes here and is
    // refused by `checkIncomeLine`.
    const line = z.object({
      date: z
        .string()
        .regex(/^\d{4}-\d{2}-\d{2}$/)
        .describe(words.date),
      payer: z.string().min(1).max(TEXT_MAX).describe(words.payer),
      gross: z.number().int().min(0).describe(words.gross),
      withheld: z.number().int().min(0).describe(words.withheld),
      memo: z.string().max(TEXT_MAX).optional().describe(words.memo),
    })
    const lines = z.array(line).min(1).max(MAX_LINES)
    return [
      tool('tax_state', words.state, { year }, handlers.tax_state),
      tool('tax_propose_income', words.propose, { lines }, handlers.tax_propose_income),
    ]
  })
