import type { Environment } from '../search-path'
import { variable } from './agent-homes'

const CODEX_FILES = ['config.toml', 'hooks.json', 'managed_config.toml']
/** The Gemini program's system-wide settings folders, for all platforms. */
const GEMINI_SYSTEM_DIRS = [
  'C:\\ProgramData\\gemini-cli',
  '/Library/Application Support/GeminiCli',
  '/etc/gemini-cli',
]
const GEMINI_SYSTEM_VARS = ['GEMINI_CLI_SYSTEM_SETTINGS_PATH', 'GEMINI_CLI_SYSTEM_DEFAULTS_PATH']

/** Where Codex and Gemini keep their configuration on this PC. */
export interface ConfigOwners {
  codexHome: string
  geminiHome: string
  env?: Environment
  platform?: NodeJS.Platform
}

/**
 * The agents to which a configuration file belongs; both may use the same file. The result's `codexHome` tells whether
 * the file is in Codex's home folder.
 */
export const kinds = (
  file: string,
  { codexHome, geminiHome, env = process.env, platform = process.platform }: ConfigOwners,
): { codexHome: boolean; codex: boolean; gemini: boolean } => {
  const normalized = (path: string) => {
    const slashed = path.replaceAll('\\', '/').replace(/\/+$/, '')
    return platform === 'win32' ? slashed.toLowerCase() : slashed
  }
  const path = normalized(file)
  const parts = path.split('/')
  const name = parts.at(-1) ?? ''
  const isUnder = (folder: string) => {
    const parent = normalized(folder)
    return parent !== '' && (path === parent || path.startsWith(`${parent}/`))
  }
  const inCodexHome = isUnder(codexHome)
  return {
    codexHome: inCodexHome,
    codex: (inCodexHome || parts.includes('.codex') || isUnder('/etc/codex')) && CODEX_FILES.includes(name),
    gemini:
      parts.includes('.gemini') ||
      name === 'gemini-extension.json' ||
      [geminiHome, ...GEMINI_SYSTEM_DIRS].some(isUnder) ||
      GEMINI_SYSTEM_VARS.map((one) => variable(env, one, platform)).some(
        (set) => set && normalized(set) === path,
      ),
  }
}

export const geminiOnlyFile = (file: string, owners: ConfigOwners): boolean => {
  const { gemini, codexHome } = kinds(file, owners)
  return gemini && !codexHome
}

export const codexOnlyFile = (file: string, owners: ConfigOwners): boolean => {
  const { codex, gemini } = kinds(file, owners)
  return codex && !gemini
}
