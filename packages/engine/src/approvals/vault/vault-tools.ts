export const SECRET_LIST = 'mcp__pelmoria-vault__secret_list'
export const SECRET_RUN = 'mcp__pelmoria-vault__secret_run'
export const SECRET_REQUEST = 'mcp__pelmoria-vault__secret_request'

/** Browser tools that fill secrets into a page or read them from it. */
export const BROWSER_FILLS = {
  secret: 'mcp__pelmoria-browser__browser_fill_secret',
  newPassword: 'mcp__pelmoria-browser__browser_fill_new_password',
  request: 'mcp__pelmoria-browser__browser_fill_vault_request',
} as const

/** Tools whose cards may offer a standing grant, which can be accepted only at the PC. */
const REMEMBERED_AT_PC: readonly string[] = [
  SECRET_RUN,
  SECRET_REQUEST,
  BROWSER_FILLS.secret,
  BROWSER_FILLS.newPassword,
]

export const remembersAtPcOnly = (tool: string): boolean => REMEMBERED_AT_PC.includes(tool)

/** Whether a tool uses stored secrets. The vault's own rules decide about it. */
export const isVaultGated = (tool: string): boolean =>
  tool.startsWith('mcp__pelmoria-vault__') || Object.values<string>(BROWSER_FILLS).includes(tool)
