/*
 * Checks what the start of a Gemini conversation concludes from settings, policies, sign-in
 * choices and trust entries on disk. Each test gets a new root, and `env` leads the lookups there.
 * `write` puts a file in place, and the functions read it again at the next call. Within a test
 * the files add up, so the order of the writes matters.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { geminiAutoAllow } from './auto-allow'
import { geminiTrusts } from './folder-trust'
import { stripJsonComments } from './settings-files'
import { folderSettings, mayAuthenticateWithKey, otherAuthType } from './sign-in'

// Uses real files in the places where the program looks for them.

let root: string
let work: string
let env: Record<string, string>

beforeEach(() => {
  root = tempFolder()
  work = join(root, 'work')
  mkdirSync(work)
  // The first name is in lower case on purpose: `variable` ignores letter case, so it must still
  // be found.
  env = {
    gemini_cli_home: join(root, 'home'),
    GEMINI_CLI_SYSTEM_SETTINGS_PATH: join(root, 'system', 'settings.json'),
    GEMINI_API_KEY: 'k',
  }
})

/**
 * A string is written as it is, so that a test can store TOML or broken JSON; anything else
 * becomes JSON. The returned path serves for comparison with the file that a result names.
 */
const write = (place: string, content: unknown): string => {
  const file = join(root, place)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
  return file
}

const USER = 'home/.gemini/settings.json'
const WORKSPACE = 'work/.gemini/settings.json'
const SYSTEM = 'system/settings.json'
/**
 * No variable names this file: its path follows from the folder of the system settings file.
 */
const DEFAULTS = 'system/system-defaults.json'

test('comments go from a settings file, and nothing else', () => {
  const json = '{ // one\r\n"a": "// \\" /* ", /* two\n */ "b": 1 /* three'
  // The line comment takes its "\r\n" along and leaves one "\n". The block comment leaves nothing,
  // so the spaces on both sides of it remain. The unclosed comment reaches to the end of the text.
  expect(stripJsonComments(json)).toBe('{ \n"a": "// \\" /* ",  "b": 1 ')
  expect(stripJsonComments('1 // end')).toBe('1 \n')
})

// A null reason means that nothing keeps the program from starting. The comma before the last
// brace makes the defaults file invalid JSON, so the refusal asks the person to check that file
// instead of naming a setting.
test.each<[place: string, content: unknown, reason: RegExp | null]>([
  [USER, { tools: { allowed: ['read_file', 'glob(src)'], core: null } }, null],
  [USER, '[]', null],
  [
    USER,
    { tools: { allowed: ['run_shell_command(ls)'] } },
    /settings\.json의 tools\.allowed을\(를\) 지운 뒤/,
  ],
  [WORKSPACE, { tools: { core: 'glob' } }, /work.*의 tools\.core을/],
  [SYSTEM, { tools: { allowed: [1] } }, /tools\.allowed/],
  [DEFAULTS, '{ "tools": {}, }', /system-defaults\.json을\(를\) 확인해 주세요/],
  ['home/.gemini/policies/a.toml', '[[rule]]\ndecision = "allow"', /a\.toml의 decision = "allow" 규칙을/],
  ['work/.gemini/policies/b.toml', '[[rule]]', /b\.toml/],
  ['home/.gemini/policies/c.txt', '[[rule]]', null],
])('%s with %j', (place, content, reason) => {
  write(place, content)
  const refusal = geminiAutoAllow(env, work)
  if (reason) expect(refusal).toMatch(reason)
  else expect(refusal).toBeNull()
})

test('policies that the settings name count too, and one that cannot be read', () => {
  // The number is ignored, and neither of the two files exists yet, so there is no refusal.
  // Relative paths start at the work folder, which makes `../loop` a path directly under the root.
  write(USER, { policyPaths: [7, 'mine.toml', '../loop'] })
  expect(geminiAutoAllow(env, work)).toBeNull()
  // A link to itself fails with an error other than "does not exist", so it counts as an
  // unreadable policy and not as a missing one.
  symlinkSync('loop', join(root, 'loop'))
  expect(geminiAutoAllow(env, work)).toContain(`${join(root, 'loop')}을(를) 확인해`)
  write('work/mine.toml', '[[rule]]')
  expect(geminiAutoAllow(env, work)).toContain('mine.toml')
})

const signIn = (selectedType: string) => ({ security: { auth: { selectedType } } })

test('the way of signing in that holds is the one of the strongest file', () => {
  expect(mayAuthenticateWithKey(env, work)).toBe(true)
  // A base URL in the environment counts as a chosen sign-in method, even without any settings
  // file.
  expect(mayAuthenticateWithKey({ ...env, GOOGLE_GEMINI_BASE_URL: 'x' }, work)).toBe(false)
  const user = write(USER, signIn('oauth-personal'))
  expect(otherAuthType(env, 'linux', null)).toEqual({ type: 'oauth-personal', file: user })
  expect(mayAuthenticateWithKey(env, work)).toBe(false)
  // The system file comes before the user file, which still names `oauth-personal`. The method
  // found is now the API key, so there is no other one to report.
  write(SYSTEM, signIn('gemini-api-key'))
  expect(otherAuthType(env, 'linux', null)).toBeNull()

  // A broken file is skipped in the search for the method, so the next file in the order decides.
  write(SYSTEM, 'not JSON')
  const workspace = write(WORKSPACE, signIn('vertex-ai'))
  expect(folderSettings(env, work)).toBeNull()
  // Only a trusted folder has its own file considered. It then comes before the user file, so
  // `vertex-ai` wins over `oauth-personal`.
  const trusting = { ...env, GEMINI_CLI_TRUST_WORKSPACE: 'true' }
  expect(otherAuthType(env, 'linux', folderSettings(trusting, work))).toEqual({
    type: 'vertex-ai',
    file: workspace,
  })
})

test('a folder is trusted as the closest entry says', () => {
  const trusts = (folder: string, platform?: NodeJS.Platform) =>
    geminiTrusts(env, join(root, folder), platform)
  // `TRUST_PARENT` on `b/project` trusts the folder above it, so `b` and `b/other` are trusted as
  // well.
  const rules = {
    [join(root, 'a')]: 'TRUST_FOLDER',
    [join(root, 'a', 'no')]: 'DO_NOT_TRUST',
    [join(root, 'b', 'project')]: 'TRUST_PARENT',
  }
  expect(trusts('a')).toBe(false)
  write('home/.gemini/trustedFolders.json', rules)
  // Paths must be compared by whole folder names. `ab` is not inside `a`, `a/none` is not inside
  // `a/no`, and `..b` is an ordinary name, not a step upwards. `a/no/in` follows `a/no`, which is
  // closer than `a`.
  const asked = ['a', 'a/..b', 'a/no', 'a/no/in', 'a/none', 'ab', 'b/other', 'b', 'A/Yes']
  expect(asked.filter((folder) => trusts(folder))).toEqual(['a', 'a/..b', 'a/none', 'b/other', 'b'])
  expect(trusts('A/Yes', 'darwin')).toBe(true)

  // One unknown value makes the whole file count for nothing, even the valid entry for `a`.
  write('home/.gemini/trustedFolders.json', { ...rules, x: 'MAYBE' })
  expect(trusts('a')).toBe(false)
  write(USER, { security: { folderTrust: { enabled: false } } })
  expect(trusts('a')).toBe(true)
  // Restricted mode outweighs the switched-off folder trust. Changing `env` here is harmless to
  // other tests, because it is built anew before each one.
  env.GEMINI_RESTRICTED_MODE = 'true'
  expect(trusts('a')).toBe(false)
})
