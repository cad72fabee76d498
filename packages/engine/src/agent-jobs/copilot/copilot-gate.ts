/*
 * Limits the meeting copilot to reading and searching in one folder. `copilotToolGate` returns a
 * function that answers each tool call with allow or deny, after checking the tool, its arguments,
 * the places they point to and secret files, in that order. `COPILOT_SECRET_DENY` states the
 * secret names a second time, as rules for the agent program itself.
 */
import { isRecord } from '@pelmoria/contract'
import type { ToolDecision } from '../../agents'
import type { SecretPaths } from '../../approvals'

export const COPILOT_TOOLS = ['Read', 'Grep', 'Glob']

/**
 * The arguments each tool may carry. An argument outside its list is refused, so one that names a
 * path cannot slip past the checks below. A Map is used because it finds nothing for inherited
 * names such as `constructor`.
 */
const ALLOWED_KEYS = new Map([
  ['Read', ['file_path', 'offset', 'limit', 'pages']],
  ['Glob', ['pattern', 'path']],
  [
    'Grep',
    [
      ...['pattern', 'path', 'glob', 'output_mode', '-B', '-A', '-C', 'context', '-n', '-i', '-o', 'type'],
      ...['head_limit', 'offset', 'multiline'],
    ],
  ],
])

const REFUSALS = {
  otherTool: 'The meeting copilot can only read the project folder',
  arguments: 'Unexpected arguments',
  outsideFile: 'Only files inside the project folder can be read',
  outsideSearch: 'Only the project folder can be searched',
  secret: 'Secret files are not read for the meeting copilot',
}

const SECRET_NAMES = ['.env', '.env*', '.ENV*', '.npmrc', '.netrc', '.pypirc', 'id_*']
const SECRET_ENDINGS = ['pem', 'key', 'p12', 'pfx', 'keystore', 'jks', 'PEM', 'KEY']
const SECRET_WORDS = ['credential', 'Credential', 'CREDENTIAL', 'secret', 'Secret', 'SECRET']

/** Rules with which the agent program itself refuses secret files, even in a search through the whole folder. */
export const COPILOT_SECRET_DENY = [
  ...SECRET_NAMES,
  ...SECRET_ENDINGS.map((ending) => `*.${ending}`),
  ...SECRET_WORDS.map((word) => `*${word}*`),
].map((name) => `Read(**/${name})`)

/** Decides about the copilot's tool calls: it may only read and search in the folder. */
export const copilotToolGate = (
  folder: string,
  secrets: SecretPaths,
): ((tool: string, input: unknown) => ToolDecision) => {
  const { paths } = secrets
  // Relative paths start from `folder`. An absent or empty path and one with a NUL character are
  // turned down before anything is resolved.
  const isInside = (path: unknown) =>
    typeof path === 'string' &&
    path !== '' &&
    !path.includes('\0') &&
    paths.inside(folder, paths.resolve(folder, path))

  // Returns the first reason that applies, or null to allow the call. A read of `../.env` is
  // therefore refused as outside the folder, not as secret.
  const refusal = (tool: string, input: unknown): string | null => {
    const allowed = ALLOWED_KEYS.get(tool)
    if (!allowed) return REFUSALS.otherTool
    if (!isRecord(input) || Object.keys(input).some((key) => !allowed.includes(key)))
      return REFUSALS.arguments
    const { file_path, path, pattern, glob } = input
    if (tool === 'Read') {
      // `file_path` is required: when it is absent, it is not a string and fails here.
      if (!isInside(file_path)) return REFUSALS.outsideFile
    } else if (
      (path !== undefined && !isInside(path)) ||
      (tool === 'Glob' ? !staysBelow(pattern) : typeof pattern !== 'string') ||
      (glob !== undefined && !staysBelow(glob))
    ) {
      // A search may omit `path`, but not `pattern`. For Glob the pattern selects files and must
      // stay below the folder; for Grep it is the text to find, so any string will do, and `glob`
      // is checked instead.
      return REFUSALS.outsideSearch
    }
    // Glob lists file names without reading contents, so it skips the check for secrets.
    return tool !== 'Glob' && secrets.readsSecret(tool, input, folder) ? REFUSALS.secret : null
  }

  return (tool, input) => {
    const message = refusal(tool, input)
    return message === null ? { behavior: 'allow' } : { behavior: 'deny', message }
  }
}

/** Whether a file pattern matches only files below the folder in which it is used. */
const staysBelow = (pattern: unknown): boolean =>
  typeof pattern === 'string' &&
  pattern !== '' &&
  !/^(?:[~/\\]|[a-z]:)/i.test(pattern) &&
  !pattern.split(/[/\\]/).includes('..')
