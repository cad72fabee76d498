/** Cards that offer a standing grant; it may be given only at the PC. */
const REMEMBERED_AT_PC: ReadonlySet<string> = new Set([
  'mcp__pelmoria-vault__secret_run',
  'mcp__pelmoria-vault__secret_request',
  'mcp__pelmoria-browser__browser_fill_secret',
  'mcp__pelmoria-browser__browser_fill_new_password',
])

const BROWSER_FILLS: ReadonlySet<string> = new Set([
  'mcp__pelmoria-browser__browser_fill_secret',
  'mcp__pelmoria-browser__browser_fill_new_password',
  'mcp__pelmoria-browser__browser_fill_vault_request',
])

export const SECRET_REQUEST = 'mcp__pelmoria-vault__secret_request'

export const remembersAtPcOnly = (tool: string): boolean => REMEMBERED_AT_PC.has(tool)

/** Tools that touch stored secrets; the vault's own rules decide about them. */
export const isVaultGated = (tool: string): boolean =>
  tool.startsWith('mcp__pelmoria-vault__') || BROWSER_FILLS.has(tool)
