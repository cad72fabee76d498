import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { texts } from '@pelmoria/contract'
import type { Environment } from '../search-path'
import { geminiFolder, geminiSettingsPaths, readSettings } from './settings-files'

// Without this policy the program (0.59 to 0.72) reads any file of the folder and runs commands that it considers
// harmless ("cat .env", "uniq a b") without asking. A rule with `argsPattern` makes it ask. The pattern is matched
// against the arguments as JSON. It must not contain flags, look-ahead or a repeated group: the program silently
// ignores such a rule.

const anyCase = (words: string): string => words.replace(/[a-z]/g, (one) => `[${one}${one.toUpperCase()}]`)

const BEFORE_NAME = String.raw`["'/\\ =*]`
const AFTER_NAME = String.raw`["'\\ ]`

/** File names that the permission check treats as secrets. */
const SECRET_NAME = [
  `${BEFORE_NAME}\\.${anyCase('env')}`,
  `${BEFORE_NAME}${anyCase('id')}_[a-zA-Z0-9]+${AFTER_NAME}`,
  `\\.(?:${anyCase('npmrc|netrc|pypirc|pem|key|p12|pfx|keystore|jks')})${AFTER_NAME}`,
  `(?:${anyCase('credential|secret')})[^/\\\\]*[" ]`,
].join('|')
const QUOTE_IN_WORD = String.raw`[\w.]['"\\]+[\w.]`
/**
 * Matches commands that may read outside the folder. Up to 0.61 the program runs them without asking, even if they read
 * the environment of a process that holds secrets. Other commands that only read must not match, since they need no
 * card.
 */
const LEAVES_FOLDER = String.raw`(?: |=|-[a-zA-Z])['"\\]*[~/]|\.\.|\bproc|environ`

/** Searches that follow links, which a cloned project may have brought along. */
const FOLLOWS_LINKS = [
  String.raw`\bgrep[^;|&]*['"\\ ]-(?:[a-zA-Z0-9]*R|-deref)`,
  String.raw`\brg[^;|&]*['"\\ ]-(?:[a-zA-Z0-9]*L|-follow)`,
].join('|')

/**
 * A priority above the allowed tools of the settings, which a project may bring along, and below their excluded tools.
 */
const OVER_SETTINGS = 320

/**
 * Keep these rules narrow: every request to read, or to run a command in another folder, creates a card in every mode.
 */
const RULES: { tools: string[]; pattern: string; priority: number }[] = [
  { tools: ['read_file', 'read_many_files'], pattern: SECRET_NAME, priority: OVER_SETTINGS },
  { tools: ['grep_search'], pattern: `"include_pattern":"?[^"]*(?:${SECRET_NAME})`, priority: OVER_SETTINGS },
  {
    tools: ['run_shell_command'],
    pattern: `\\b(?:uniq|base64)\\b|${FOLLOWS_LINKS}|${QUOTE_IN_WORD}|${LEAVES_FOLDER}|${SECRET_NAME}`,
    priority: 0, // the lowest, so that the person's own "deny" rules win
  },
]

/** Harmless tools, allowed here because the program would ask each time. It updates a to-do list every few steps. */
const HARMLESS = ['write_todos', 'list_background_processes', 'read_background_output']

/**
 * The program's sub-agent for exploring code. In versions 0.59 to 0.72 nobody receives its approval requests, so it
 * would wait forever.
 */
const CANNOT_ASK = 'subagent = "codebase_investigator"'

const POLICY = [
  ...RULES.flatMap(({ tools, pattern, priority }) => {
    const calls = `[[rule]]\ntoolName = ${JSON.stringify(tools)}\nargsPattern = ${JSON.stringify(pattern)}\n`
    return [
      `${calls}decision = "ask_user"\npriority = ${priority}\n`,
      `${calls}${CANNOT_ASK}\ndecision = "deny"\npriority = ${priority + 1}\n`,
    ]
  }),
  `[[rule]]\ntoolName = ${JSON.stringify(HARMLESS)}\ndecision = "allow"\npriority = 0\n`,
].join('\n')

/** Writes the policy to the data folder if it is missing or outdated. Returns its path. */
export const writeAskingPolicy = (dataDir: string): string => {
  const file = join(dataDir, 'gemini-policy.toml')
  if (!existsSync(file) || readFileSync(file, 'utf8') !== POLICY) writeFileSync(file, POLICY)
  return file
}

/**
 * The "--policy" options. They replace all policies that the settings name, so the person's own are listed again, but
 * not a project's.
 */
export const policyArgs = (file: string, env: Environment, folder: string): string[] => {
  const { system, systemDefaults, user } = geminiSettingsPaths(env, folder)
  const named = [system, systemDefaults, user].flatMap((path) => {
    const settings = readSettings(path)
    return settings === 'unreadable' ? [] : texts(settings?.policyPaths)
  })
  const places = [...(named.length > 0 ? named : [join(geminiFolder(env), 'policies')]), file]
  // The program splits a path at a comma. With such a path it gets none of these options and follows its own settings.
  return places.some((place) => place.includes(',')) ? [] : places.map((place) => `--policy=${place}`)
}
