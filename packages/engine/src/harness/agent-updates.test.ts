/*
 * Checks how the harness updates Codex and Claude, using shell scripts in place of the real
 * programs and a small local server in place of the npm registry. A fake program reports its old
 * version until its update writes a new one, and the calls it receives are recorded, so a test can
 * tell both the result and whether an update ran at all. The last test checks the Windows rule on
 * paths alone.
 */
import path from 'node:path'
import { expect, test } from 'vitest'
import { OutsideTools, testWithTools } from '../../testing/outside-tools'
import { serve } from '../../testing/serve'
import { testHarness } from '../../testing/test-harness'
import { codexUpdatableOnWindows } from './update-codex'

/** A registry that knows one release of Codex. */
const registry = async (version: string) => {
  // Answers only the exact address of the latest Codex release with 200, so a wrongly built
  // address shows up as a failed request.
  const url = await serve((request, response) => {
    response.statusCode = request.url === '/npm/@openai/codex/latest' ? 200 : 404
    response.end(JSON.stringify({ version }))
  })
  return `${url}/npm/`
}

/** A program whose update leaves another version, or none that works. */
const updating = (from: string, to: string) => `
case "$*" in
  *--version) cat "$TOOLS/version" 2>/dev/null || echo "agent ${from}";;
  *update) echo "${to && `agent ${to}`}" > "$TOOLS/version"; echo "error: so it goes";;
  *"features list") [ -n "${to}" ];;
esac`

// Where no update may run, the target is 9.9.9, which would give an accidental run away. A
// pre-release counts as older than its release when installed, but as unknown when the registry
// offers it. An empty target makes the version blank and "features list" fail, hence broken.
testWithTools.for([
  { installed: '0.177.3', latest: '0.178.0', to: '0.178.0', result: 'updated' },
  { installed: '0.178.0-alpha.2', latest: '0.178.0', to: '0.178.0', result: 'updated' },
  { installed: '0.178.0', latest: '0.178.0', to: '9.9.9', result: 'current' },
  { installed: '0.177.3', latest: '0.178.0-beta.1', to: '9.9.9', result: 'unknown' },
  { installed: '0.177.3', latest: '0.178.0', to: '', result: 'broken' },
])('Codex $installed with $latest in the registry: $result', async ({ installed, latest, to, result }) => {
  const tools = new OutsideTools({ codex: updating(installed, to) })
  const { harness } = testHarness({ npmRegistry: await registry(latest) })
  // The launch arguments have to come before the subcommand, as in "codex --quiet update".
  const launch = { command: path.join(tools.folder, 'codex'), args: ['--quiet'] }
  expect(await harness.updateCodex(launch)).toBe(result)
  const updates = () => tools.calls.filter((call) => call === 'codex --quiet update').length
  // A broken result also means exactly one update: it ran, but left no working program.
  expect(updates()).toBe(['updated', 'broken'].includes(result) ? 1 : 0)
})

testWithTools('a failed update of Codex is left alone for a day', async () => {
  // The update leaves the same version behind, which counts as failed. No registry is given to the
  // harness here, so it learns the address from the npm program.
  const tools = new OutsideTools({
    codex: updating('0.177.3', '0.177.3'),
    npm: `echo ${await registry('0.178.0')}`,
  })
  const { harness, clock } = testHarness()
  const launch = { command: path.join(tools.folder, 'codex'), args: [] }
  // Returns the total so far, so 1 followed by 1 means that the second call did nothing.
  const updates = async () => {
    await harness.updateCodex(launch)
    return tools.calls.filter((call) => call === 'codex update').length
  }
  expect([await updates(), await updates()]).toEqual([1, 1])
  // Moves the test's clock on by a full day, after which an update is tried again.
  await clock.advance(24 * 3600_000)
  expect(await updates()).toBe(2)
})

testWithTools('Claude updates itself, and the version is known from then on', async () => {
  const tools = new OutsideTools({ claude: updating('2.1.330', '2.1.358') })
  const { harness, logged } = testHarness()
  const claude = () => path.join(tools.folder, 'claude')
  // Reads the version before the update, which then serves as the old version in the log.
  await harness.readClaudeVersion(claude)
  expect(harness.claudeVersion).toBe('2.1.330')
  expect(await harness.updateClaude(claude)).toBe('updated')
  expect(harness.claudeVersion).toBe('2.1.358')
  // The update printed an error and still counts as done, because the version decides and not the
  // output.
  expect(logged).toMatchObject([{ from: '2.1.330', to: '2.1.358', said: 'error: so it goes' }])
  expect(await harness.updateClaude(() => '/no/claude')).toBe('absent')
})

// Case does not matter in the path. The update is refused when Codex runs through a script
// argument, when ".." leads out of the bin folder, and when the program lies elsewhere.
test.for([
  [true, 'c:\\users\\kim\\appdata\\programs\\OpenAI\\codex\\BIN\\codex.exe', []],
  [false, 'C:\\Users\\Kim\\AppData\\Programs\\OpenAI\\Codex\\bin\\codex.exe', ['codex.js']],
  [false, 'C:\\Users\\Kim\\AppData\\Programs\\OpenAI\\Codex\\bin\\..\\other\\codex.exe', []],
  [false, 'C:\\npm\\codex.exe', []],
] as const)('whether Codex may update itself on Windows: %s for %s %j', ([may, command, args]) => {
  // Passed in rather than read from the process, so the rule can be tested on any platform.
  const env = { LOCALAPPDATA: 'C:\\Users\\Kim\\AppData' }
  expect(codexUpdatableOnWindows({ command, args: [...args] }, env)).toBe(may)
})
