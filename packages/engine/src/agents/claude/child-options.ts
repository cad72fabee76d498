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
import { ownFolder } from './own-settings'
import { toolGates } from './tool-gates'

/**
 * Tools that no conversation agent may have. What an agent reports with "ReportFindings" would be displayed nowhere.
 */
const DISALLOWED_TOOLS = ['mcp__claude_ai_Claude_Docs', 'Skill(anthropic-skills:docs)', 'ReportFindings']
/** From this version on the program accepts settings and tool servers on its input instead of the command line. */
const PRIVATE_DELIVERY_CLI = '2.1.327'

/** Each of these variables takes precedence over a login's credentials. */
const API_KEY_VARIABLES = ['ANTHROPIC_API_KEY', 'ANTHROPIC_AUTH_TOKEN', 'CLAUDE_CODE_OAUTH_TOKEN']

/** Whether this is the folder that the program uses by default. */
export const isDefaultFolder = (folder: string, own: Environment = process.env): boolean =>
  !own.CLAUDE_CONFIG_DIR?.trim() && folder === ownFolder({})

/**
 * Points the program to the login's credentials. On macOS the folder is part of their name in the keychain, except for
 * the login that the person made in a terminal: that one is found only without a folder.
 */
export const accountEnv = (
  accountDir: string,
  own: Environment = process.env,
  platform = process.platform,
): Environment =>
  platform === 'darwin' && isDefaultFolder(accountDir, own)
    ? {}
    : { CLAUDE_SECURESTORAGE_CONFIG_DIR: accountDir }

/**
 * The environment for a program with this login. API keys belong to the person's own login, as in their terminal. With
 * an added login they are removed, since the program would use and bill them.
 */
export const loginEnvironment = (accountDir: string, own: Environment = process.env): Environment => {
  const isOwn = accountDir === ownFolder(own)
  const inherited = Object.entries(withoutAppSecrets(own)).filter(
    ([name]) => isOwn || !API_KEY_VARIABLES.includes(name),
  )
  return { ...Object.fromEntries(inherited), ...accountEnv(accountDir, own) }
}

export const childEnvironment = (options: AgentChildOptions, own: Environment): Environment => {
  const environment = {
    ...agentCapEnv(options.agentCap),
    ...loginEnvironment(options.accountDir, own),
    ...options.env,
    ...accountEnv(options.accountDir, own), // again, so that it wins over `options.env`
    CLAUDE_CODE_EMIT_SESSION_STATE_EVENTS: '1',
    CLAUDE_CODE_MCP_APPS_HOST: '1',
  }
  return options.extraPath?.length ? prependPath(environment, options.extraPath, delimiter) : environment
}

/**
 * The program names a project's memory folder after its path and replaces every Korean letter by a dash: "가게" and "학교"
 * would share one. So give it a folder with a unique name.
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
  // Otherwise the program itself would approve the calls of an agent in plan mode, without asking the person.
  disableAutoMode: 'disable',
  // Otherwise agents of other conversations and terminals could send this one messages that look like the person's.
  crossSessionInbound: 'refuse',
  isolatePeerMachines: true,
  ...ownMemory(cwd, env),
  ...settings,
  ...(workflowMode && { ultracode: true }),
  ...(codeMode && { env: { ...fields(fields(settings).env), [CODE_MODE_ENV]: '1' } }),
})

/**
 * How settings and tool servers reach the program. Other users of the PC can read its command line, but older programs
 * accept them nowhere else.
 */
const delivery = (version: string | null | undefined): Partial<KitOptions> =>
  isAtLeast(version, PRIVATE_DELIVERY_CLI)
    ? { settingsDelivery: 'initialize' }
    : { settingsDelivery: 'argv', mcpServersDelivery: 'argv' }

/** The program's own review skill makes the agent answer with pure JSON. */
const REVIEWS =
  'The user reads it as it stands: give the findings of a review as a plain list in their language, also where a skill wants JSON.'

/** The options of the SDK for a conversation's child. */
export const childOptions = (
  options: AgentChildOptions,
  program: { path: string; version?: string | null },
): KitOptions => {
  const env = childEnvironment(options, process.env)
  return {
    cwd: options.cwd,
    env,
    pathToClaudeCodeExecutable: program.path,
    // Without the preset the agent would get no system prompt.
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
