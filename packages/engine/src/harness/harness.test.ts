/*
 * Checks what Claude agents and the terminal get from the harness, and how the Gemini key is
 * handled. The agent test needs only settings and folders. The other two use fake programs and
 * compare the calls these recorded, because the order and number of commands matter as much as the
 * results.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { OutsideTools, testWithTools } from '../../testing/outside-tools'
import { tempFolder } from '../../testing/temp-db'
import { testHarness } from '../../testing/test-harness'

/** The plug-in and its marketplace as they come with the application. */
const shippedPlugin = () => {
  // The marketplace file must lie two levels above the plug-in, since `marketplace` is resolved
  // from the plug-in's folder with "../..".
  const resources = tempFolder()
  const dir = path.join(resources, 'plugins', 'pelmoria')
  for (const [folder, file] of [
    [dir, 'plugin.json'],
    [resources, 'marketplace.json'],
  ] as const) {
    mkdirSync(path.join(folder, '.claude-plugin'), { recursive: true })
    writeFileSync(path.join(folder, '.claude-plugin', file), '{}')
  }
  return { dir, resources }
}

test('Claude agents get the plug-in while there is one and the harness is on', () => {
  const { dir } = shippedPlugin()
  const { harness, settings } = testHarness({ harnessDir: dir, checksDir: '/checks' })
  // A partial match, because the extra path and the Git Bash variable depend on the machine.
  expect(harness.childOptions(['npm', 'yarn'])).toMatchObject({
    plugins: [{ type: 'local', path: dir }],
    env: { PELMORIA_CHECK_RUN: 'npm yarn', PELMORIA_CHECKS_DIR: '/checks' },
  })
  harness.setExperience(false)
  expect(harness.childOptions([]).env).toMatchObject({
    PELMORIA_CHECK_RUN: 'none',
    PELMORIA_EXPERIENCE: 'off',
  })
  // Only '0' switches the harness off, so any other stored text, even 'false', leaves it on.
  settings.set('harness_enabled', 'false')
  expect(harness.enabled).toBe(true)
  harness.setEnabled(false)
  expect(harness.childOptions(['npm'])).toEqual({})
  // A folder without plugin.json counts as no plug-in.
  expect(testHarness({ harnessDir: tempFolder() }).harness.childOptions(['npm'])).toEqual({})
})

testWithTools('the terminal gets the plug-in too, unless the harness is off', async () => {
  const { dir, resources } = shippedPlugin()
  const tools = new OutsideTools({
    claude: `
case "$*" in
  --version) echo 2.1.358;;
  "plugin list --json") cat "$TOOLS/plugins";;
esac`,
  })
  // Sets what the fake `plugin list --json` will answer from now on.
  const plugins = (...list: object[]) =>
    writeFileSync(path.join(tools.folder, 'plugins'), JSON.stringify(list))
  const { harness } = testHarness({ harnessDir: dir })
  const claude = () => path.join(tools.folder, 'claude')
  // Runs one upkeep pass and returns the plug-in commands it added to the record. The listing is
  // left out because it changes nothing.
  const changes = async () => {
    const before = tools.calls.length
    await harness.keepCurrent(claude, [])
    return tools.calls.slice(before).filter((call) => /^claude plugin (?!list)/.test(call))
  }
  const add = `claude plugin marketplace add ${resources}`
  plugins()
  harness.setEnabled(false)
  expect(await changes()).toEqual([])
  harness.setEnabled(true)
  expect(await changes()).toEqual([add, 'claude plugin install pelmoria@pelmoria'])
  // Already installed from the shipped folder, so nothing has to change.
  plugins({ id: 'pelmoria@pelmoria', readFromFolder: dir })
  expect(await changes()).toEqual([])
  // Installed, but read from another folder: the marketplace is added again, without a second
  // install.
  plugins({ id: 'pelmoria@pelmoria', readFromFolder: '/an/older/application' })
  expect(await changes()).toEqual([add])
})

testWithTools('the Gemini key goes to its program, and no failure tells it', async () => {
  // The arguments are `configure --api-key` and the key, so $3 is the key. It is printed twice to
  // prove that every occurrence is replaced.
  const tools = new OutsideTools({ 'gemini-api': 'echo "the key $3 is bad, $3!" >&2; exit 1' })
  const { harness, logged } = testHarness()
  expect(await harness.gemini.setGeminiKey('  ')).toEqual({ ok: false, message: '키를 입력해 주세요' })
  // A key of spaces alone is refused before the program is started.
  expect(tools.calls).toEqual([])
  expect(await harness.gemini.setGeminiKey(' s3cret ')).toEqual({
    ok: false,
    message: 'Gemini 키를 바꾸지 못했어요: the key … is bad, …!',
  })
  expect(JSON.stringify(logged)).not.toContain('s3cret')

  // The key from the environment makes both answers true. The entry marked 'unset' does not count
  // as a key.
  const credentials = { 'api-key': { source: 'env' }, oauth: { source: 'unset' } }
  tools.add('gemini-api', `echo '${JSON.stringify({ credentials })}'`)
  expect(await harness.gemini.geminiKey()).toEqual({ keySet: true, fromEnv: true })
})
