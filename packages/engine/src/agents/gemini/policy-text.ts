import { GEMINI_DEFAULT_ALLOWED_TOOLS } from './default-tools'

// Finds out whether a TOML policy lets Gemini call tools without asking. Whatever cannot be interpreted counts as such
// a permission.

const TOKEN = /"(?:\\.|[^"\\])*"|'[^']*'|#.*|./gs

/** The statements of a TOML text, one per item and without comments; null if they cannot be read reliably. */
const tomlStatements = (toml: string): string[] | null => {
  if (/"""|'''/.test(toml)) return null
  const statements: string[] = []
  let pending = ''
  let openBrackets = 0
  for (const line of toml.split(/\r?\n/)) {
    const isHeader = openBrackets === 0 && /^\s*\[/.test(line)
    let kept = ''
    for (const [token] of line.matchAll(TOKEN)) {
      if (token.startsWith('#')) break
      if (token === '"' || token === "'") return null // not closed on the same line
      if (!isHeader && token === '[') openBrackets++
      if (!isHeader && token === ']') openBrackets--
      if (openBrackets < 0) return null
      kept += token
    }
    pending = `${pending} ${kept.trim()}`.trim()
    if (openBrackets === 0 && pending) {
      statements.push(pending)
      pending = ''
    }
  }
  return openBrackets === 0 ? statements : null
}

// Strings with a backslash are left out, since their value depends on the escapes.
const STRING = String.raw`"[^"\\]*"|'[^'\\]*'`
const ONE_STRING = new RegExp(`^(?:${STRING})$`)
const STRING_LIST = new RegExp(String.raw`^\[\s*(?:(?:${STRING})\s*,\s*)*(?:(?:${STRING})\s*)?\]$`)

/** The strings of a value that is a string or a list of strings. */
const tomlStrings = (value: string): string[] | undefined => {
  if (!ONE_STRING.test(value) && !STRING_LIST.test(value)) return undefined
  return (value.match(new RegExp(STRING, 'g')) ?? []).map((quoted) => quoted.slice(1, -1))
}

interface Rule {
  decision?: string
  tools?: string[]
  /** Whether the rule also covers tools that it does not name. */
  wider?: true
}

const asksOrDenies = ({ decision = '' }: Rule): boolean => ['deny', 'ask_user'].includes(decision)

const coversOnlyAllowedTools = ({ tools = [], wider }: Rule): boolean =>
  !wider && tools.length > 0 && tools.every((tool) => GEMINI_DEFAULT_ALLOWED_TOOLS.includes(tool))

/** Whether a policy may allow a call for which the program would normally ask. */
export const policyAllowsUnasked = (toml: string): boolean => {
  const statements = tomlStatements(toml)
  if (!statements) return true
  const rules: Rule[] = []
  let rule: Rule | undefined
  for (const statement of statements) {
    if (statement.startsWith('[')) {
      rule = /^\[\[\s*rule\s*\]\]$/.test(statement) ? {} : undefined
      if (rule) rules.push(rule)
      continue
    }
    const [, key, value = ''] = /^("?[\w.-]+"?)\s*=\s*(.*)$/s.exec(statement) ?? []
    if (!key) return true
    if (rule) applyStatement(rule, key.replaceAll('"', ''), tomlStrings(value))
    // Outside a [[rule]] table, an inline table may still contain rules, and an escape could hide these words.
    else if (/allow|decision|\\/i.test(value)) return true
  }
  return rules.some((one) => !asksOrDenies(one) && !coversOnlyAllowedTools(one))
}

const applyStatement = (rule: Rule, key: string, texts: string[] | undefined): void => {
  if (key === 'decision') rule.decision = texts?.length === 1 ? texts[0] : 'unknown'
  if (key === 'toolName') rule.tools = texts
  if (['mcpName', 'commandPrefix', 'commandRegex'].includes(key)) rule.wider = true
}
