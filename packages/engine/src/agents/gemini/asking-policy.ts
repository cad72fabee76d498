import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { texts } from '@pelmoria/contract'
import type { Environment } from '../search-path'
import { geminiFolder, geminiSettingsPaths, readSettings } from './settings-files'

// Left alone, the program (0.59 to 0.72) reads any file of the folder and runs what it takes for harmless ("cat .env",
// "uniq a b") without a request. A rule with a pattern switches that off. Patterns are tested against the arguments as
// JSON. They take no flags, no look-ahead and no repeated group; a rule that has one is dropped without a word.

const anyCase = (words: string): string => words.replace(/[a-z]/g, (one) => `[${one}${one.toUpperCase()}]`)

const START = String.raw`["'/\\ =*]`
const END = String.raw`["'\\ ]`

/** The names that the permission check takes for keys. */
const SECRET_NAME = [
  `${START}\\.${anyCase('env')}`,
  `${START}${anyCase('id')}_[a-zA-Z0-9]+${END}`,
  `\\.(?:${anyCase('npmrc|netrc|pypirc|pem|key|p12|pfx|keystore|jks')})${END}`,
  `(?:${anyCase('credential|secret')})[^/\\\\]*[" ]`,
].join('|')
const QUOTE_IN_WORD = String.raw`[\w.]['"\\]+[\w.]`
/**
 * Up to 0.61 the program looks at all of the PC unasked, also at the environment of a run with secrets. What only looks at
 * harmless files makes no card.
 */
const LEAVES_FOLDER = String.raw`(?: |=|-[a-zA-Z])['"\\]*[~/]|\.\.|\bproc|environ`

/** Above "tools.allowed" of the settings, which a project may bring along, and below the tools that they exclude. */
const OVER_SETTINGS = 320

/** No more than this: a request to read, or to run a command in another folder, makes a card in every mode. */
const RULES: { tools: string[]; pattern: string; priority: number }[] = [
  { tools: ['read_file', 'read_many_files'], pattern: SECRET_NAME, priority: OVER_SETTINGS },
  { tools: ['grep_search'], pattern: `"include_pattern":"?[^"]*(?:${SECRET_NAME})`, priority: OVER_SETTINGS },
  {
    tools: ['run_shell_command'],
    pattern: `\\b(?:uniq|base64)\\b|${QUOTE_IN_WORD}|${LEAVES_FOLDER}|${SECRET_NAME}`,
    priority: 0, // the lowest, so that what the person's own rules deny stays denied
  },
]

/** They touch nothing, and yet the program asks each time: for a to-do list that is every few steps. */
const HARMLESS = ['write_todos', 'list_background_processes', 'read_background_output']

/** The sub-agent that looks around in the code. When it asks, the program (0.59 to 0.72) tells nobody and waits for ever. */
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

/** Keeps the policy in the data folder, and gives its file. */
export const keepAskingPolicy = (dataDir: string): string => {
  const file = join(dataDir, 'gemini-policy.toml')
  if (!existsSync(file) || readFileSync(file, 'utf8') !== POLICY) writeFileSync(file, POLICY)
  return file
}

/** The option takes the place of all policies that settings name, so the person's are named again; a project's are not. */
export const policyArgs = (file: string, env: Environment, folder: string): string[] => {
  const { system, systemDefaults, user } = geminiSettingsPaths(env, folder)
  const named = [system, systemDefaults, user].flatMap((path) => {
    const settings = readSettings(path)
    return settings === 'unreadable' ? [] : texts(settings?.policyPaths)
  })
  const places = [...(named.length > 0 ? named : [join(geminiFolder(env), 'policies')]), file]
  // The program would cut a path at its comma.
  return places.some((place) => place.includes(',')) ? [] : places.map((place) => `--policy=${place}`)
}
