/*
 * Checks how a Gemini agent is started: which refusal the person sees when no program may run, and
 * where a key lent by the vault ends up. The second test starts Node in place of Gemini, with a
 * script that writes down what the program and a shell command below it can see. It then compares
 * that file, the agent's events and the log.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { type AgentChildOptions, type GeminiLaunch, type KeyVault, ProviderRefusal } from '../../agents'
import { systemClock } from '../../core'
import { geminiAgents } from './gemini-agents'

const agy: GeminiLaunch = { command: 'agy', args: [], kind: 'agy' }

/**
 * The smallest set of options that starts an agent. `unaskedTurn` is false, which the third case
 * below depends on.
 */
const options = (cwd: string): AgentChildOptions => ({
  cwd,
  accountDir: cwd,
  canUseTool: async () => ({ behavior: 'allow' }),
  refuseTool: () => null,
  askTool: () => false,
  runsUnasked: () => false,
  unaskedTurn: () => false,
})

// The first and third rows differ only in `agy`: with that program present, the reason is no
// longer a missing installation but the approval mode.
test.each([
  ['not-installed', undefined, /npm install -g @google\/gemini-cli/],
  ['no-node', agy, /Node\.js를 찾지 못했어요/],
  ['not-installed', agy, /승인 모드가 모두 허용이고/],
] as const)('without a program that may start (%s) the person learns why', (launch, agyLaunch, why) => {
  const world = { geminiLaunch: () => launch, agyLaunch }
  const start = geminiAgents({
    core: { clock: systemClock, log: vi.fn(), dataDir: tempFolder() },
    world,
    status: { peek: () => null },
    teamGate: async () => null,
  })
  // The refusal is thrown by the call itself, not through the agent's events. The second call
  // checks the words.
  expect(() => start(options('/'), 'project:1')).toThrow(ProviderRefusal)
  expect(() => start(options('/'), 'project:1')).toThrow(why)
})

test('the key that the vault lends reaches the program and no command of its agent, and its use is written down without it', async () => {
  vi.stubEnv('GEMINI_API_KEY', '')
  vi.stubEnv('SHLVL', '0') // as if no shell had started the application
  onTestFinished(() => {
    vi.unstubAllEnvs()
  })
  const folder = tempFolder()
  const file = path.join(folder, 'key')
  // The apostrophe and the space show whether the path survives being quoted in a shell file.
  const ownStart = path.join(folder, "mine' too.sh")
  writeFileSync(ownStart, 'OWN=set')
  vi.stubEnv('BASH_ENV', ownStart)
  // Bash reads the file in `BASH_ENV` before a command given with `-c`. The output shows the key
  // between brackets, whether the person's own file was still read, and which file the variable
  // names.
  const command = 'echo "[$GEMINI_API_KEY] $OWN $(basename "$BASH_ENV")"'
  const script = `
    const said = process.platform === 'win32' ? '' : child_process.execFileSync('bash', ['-c', ${JSON.stringify(command)}])
    fs.writeFileSync(${JSON.stringify(file)}, process.env.GEMINI_API_KEY + said)`
  const log = vi.fn()
  const noteGrantUse = vi.fn()
  const lending: Pick<KeyVault, 'list' | 'chatSecret'> = {
    list: () => ({ state: 'ok', secrets: [] }),
    chatSecret: () => ({ name: 'gemini', grantId: 'g1', value: 'the key' }),
  }
  const start = geminiAgents({
    core: { clock: systemClock, log, dataDir: folder },
    world: {
      // The `--` ends Node's own options, so arguments added after it go to the script.
      geminiLaunch: () => ({ command: process.execPath, args: ['-e', script, '--'], kind: 'gemini' }),
    },
    status: { peek: () => null },
    teamGate: async () => null,
    vault: { ...(lending as KeyVault), noteGrantUse },
  })
  const agent = start({ ...options(folder), env: { GEMINI_CLI_HOME: folder } }, 'project:1')
  // The text contains the lent value `the key`, which must come out as the name of its variable.
  agent.events.push({ kind: 'assistant-text', text: 'It is "the key".' })
  expect((await agent.events.next()).value).toMatchObject({ text: 'It is "[비밀:GEMINI_API_KEY]".' })
  // The file is complete only after the program has ended.
  await agent.exited
  // `the key` is what the program itself saw. The empty brackets show that the command did not get
  // it, and `set` that the person's file was read. Windows skips the shell part.
  expect(readFileSync(file, 'utf8')).toBe(
    process.platform === 'win32' ? 'the key' : "the key[] set mine' too.sh\n",
  )
  expect(noteGrantUse).toHaveBeenCalledWith('gemini', 'g1')
  // Exactly one entry is expected, with the name and the grant but not the value.
  expect(log.mock.calls).toEqual([
    [
      'secret.used',
      'project:1',
      { name: 'gemini', fields: ['GEMINI_API_KEY'], how: 'grant', grant: 'g1', tool: 'gemini-chat' },
    ],
  ])
})
