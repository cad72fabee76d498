import { createHash } from 'node:crypto'
import { homedir } from 'node:os'
import { delimiter, join, relative } from 'node:path'
import { fields } from '@pelmoria/contract'
import type { AgentChildOptions } from '../agent'
import { withoutAppSecrets } from '../app-secret'
import { agentCapEnv } from '../capacity'
import { type Environment, prependPath } from '../search-path'
import { SHOWN_WORDS } from '../shown-words'
import { isAtLeast } from '../versions'
import { CODE_MODE_ENV } from './code-mode'
import type { KitOptions } from './kit'
import { toolGates } from './tool-gates'

/** Tools that no conversation agent may have. What it tells with the last one would be displayed nowhere. */
const DISALLOWED_TOOLS = ['mcp__claude_ai_Claude_Docs', 'Skill(anthropic-skills:docs)', 'ReportFindings']
/** The oldest program that takes settings and tool servers over its input instead of the command line. */
const PRIVATE_DELIVERY_CLI = '2.1.327'

/** Each wins over the credentials of a login. */
const KEYS = ['ANTHROPIC_API_KEY', 'ANTHROPIC_AUTH_TOKEN', 'CLAUDE_CODE_OAUTH_TOKEN']

/** Where the program finds the person's own settings, skills and commands. */
const ownFolder = ({ CLAUDE_CONFIG_DIR }: Environment): string =>
  CLAUDE_CONFIG_DIR?.trim() || join(homedir(), '.claude')

/** Whether this is the folder that the program uses when nobody names one. */
export const isUsualFolder = (folder: string, own: Environment = process.env): boolean =>
  !own.CLAUDE_CONFIG_DIR?.trim() && folder === ownFolder({})

/**
 * Where the program keeps and reads the login's credentials. On macOS that is the keychain, under the name of the folder
 * if one is given: the login that the person made in a terminal has no such name and would not be found.
 */
export const accountEnv = (
  accountDir: string,
  own: Environment = process.env,
  platform = process.platform,
): Environment =>
  platform === 'darwin' && isUsualFolder(accountDir, own)
    ? {}
    : { CLAUDE_SECURESTORAGE_CONFIG_DIR: accountDir }

/**
 * What the program inherits when it runs with this login. A key in the environment is part of the person's own one, as in
 * their terminal; a login that they have added must not be paid by it.
 */
export const loginEnvironment = (accountDir: string, own: Environment = process.env): Environment => {
  const isOwn = accountDir === ownFolder(own)
  const inherited = Object.entries(withoutAppSecrets(own)).filter(([name]) => isOwn || !KEYS.includes(name))
  return { ...Object.fromEntries(inherited), ...accountEnv(accountDir, own) }
}

export const childEnvironment = (options: AgentChildOptions, own: Environment): Environment => {
  const environment = {
    ...agentCapEnv(options.agentCap),
    ...loginEnvironment(options.accountDir, own),
    ...options.env,
    ...accountEnv(options.accountDir, own),
    CLAUDE_CODE_EMIT_SESSION_STATE_EVENTS: '1',
    CLAUDE_CODE_MCP_APPS_HOST: '1',
  }
  return options.extraPath?.length ? prependPath(environment, options.extraPath, delimiter) : environment
}

/**
 * By itself the program names the folder of a project's memories after its path, with a dash for every Korean letter:
 * "가게" and "학교" would share theirs.
 */
const ownMemory = (cwd: string, env: Environment) => {
  if (!/\P{ASCII}/u.test(relative(homedir(), cwd))) return {}
  const name = createHash('sha256').update(cwd).digest('hex').slice(0, 16)
  return { autoMemoryDirectory: join(ownFolder(env), 'projects', `pelmoria-${name}`, 'memory') }
}

const flagSettings = (
  { cwd, settings, workflowMode, codeMode }: AgentChildOptions,
  env: Environment,
): KitOptions['settings'] => ({
  // Else the program itself decides about the calls of an agent that plans, and the person is not asked.
  disableAutoMode: 'disable',
  // Agents of other conversations and of terminals could give this one work, as if the person had.
  crossSessionInbound: 'refuse',
  isolatePeerMachines: true,
  ...ownMemory(cwd, env),
  ...settings,
  ...(workflowMode && { ultracode: true }),
  ...(codeMode && { env: { ...fields(fields(settings).env), [CODE_MODE_ENV]: '1' } }),
})

/**
 * How settings and tool servers reach the program. On the command line other users of the PC can read them, but an
 * older program knows no other way.
 */
const delivery = (version: string | null | undefined): Partial<KitOptions> =>
  isAtLeast(version, PRIVATE_DELIVERY_CLI)
    ? { settingsDelivery: 'initialize' }
    : { settingsDelivery: 'argv', mcpServersDelivery: 'argv' }

/** The program's own skill for reviews has the agent answer with JSON alone. */
const REVIEWS =
  'The user reads it as it stands: give the findings of a review as a plain list in their language, also where a skill wants JSON.'

/** What the kit is told about a conversation's child. */
export const childOptions = (
  options: AgentChildOptions,
  program: { path: string; version?: string | null },
): KitOptions => {
  const env = childEnvironment(options, process.env)
  return {
    cwd: options.cwd,
    env,
    pathToClaudeCodeExecutable: program.path,
    // Without the preset the agent gets no instructions at all.
    systemPrompt: { type: 'preset', preset: 'claude_code', append: `${SHOWN_WORDS} ${REVIEWS}` },
    persistSession: true,
    permissionMode: 'default',
    disallowedTools: [...DISALLOWED_TOOLS, ...(options.disallowedTools ?? [])],
    ...(options.mcpServers && { mcpServers: options.mcpServers as KitOptions['mcpServers'] }),
    ...(options.plugins?.length && { plugins: options.plugins }),
    ...(options.resume && { resume: options.resume, forkSession: options.forkSession ?? false }),
    settings: flagSettings(options, env),
    ...delivery(program.version),
    ...toolGates(options, program.version),
  }
}
