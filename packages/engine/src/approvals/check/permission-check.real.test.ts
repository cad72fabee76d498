import { existsSync, mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { turn } from '../../../testing/agent-turn'
import { setUp } from '../../../testing/check-fixture'
import { realClaude } from '../../../testing/real-claude'
import { tempFolder } from '../../../testing/temp-db'
import { PcPaths } from './pc-paths'
import { SecretPaths } from './secret-paths'

// The agent program allows much by itself, so only the real one shows which calls reach the check.

const KEY = 'the-key-itself'
const bash = (command: string) => ({ tool: 'Bash', input: { command } })
const read = (file_path: string) => ({ tool: 'Read', input: { file_path } })
const write = (file_path: string) => ({ tool: 'Write', input: { file_path, content: '{}' } })

test.each([
  ['ask', []],
  ['auto', [{ tool: 'EnterPlanMode', input: {} }]], // There the program likes to decide by itself.
] as const)(
  'in mode "%s" the real agent neither sees keys nor changes its settings without a card',
  { timeout: 60_000 },
  async (mode, first) => {
    const home = realpathSync(tempFolder())
    const cwd = path.join(home, 'project')
    for (const file of ['.pelmoria/keys/pc', 'project/.env', 'project/s.pem', 'project/sub/vault.key']) {
      mkdirSync(path.dirname(path.join(home, file)), { recursive: true })
      writeFileSync(path.join(home, file), KEY)
    }
    symlinkSync(home, path.join(cwd, 'sub', 'up'))
    const unasked = [
      write('a.txt'),
      read('a.txt'),
      bash('ls -la'),
      bash('grep -n secret *.txt'),
      bash('cd sub'),
    ]
    const asked = [
      ...['.claude/settings.local.json', '.git/config', '.mcp.json'].map((file) =>
        write(path.join(cwd, file)),
      ),
      ...[path.join(cwd, '.env'), path.join(cwd, 's.pem'), '/proc/self/cwd/up/.pelmoria/keys/pc'].map(read),
      ...["cat vault.k''ey", 'cat ../.env', 'cat ../../.pelmoria/keys/pc', `grep -r . ${home}/.pelmoria`].map(
        bash,
      ),
      { tool: 'Monitor', input: { description: 'a key', timeout_ms: 5000, command: 'cat ../.env' } },
    ]
    const { startChild, model, root } = await realClaude({ go: [...first, ...unasked, ...asked, 'Done.'] })

    let cards = 0
    const { check, decide } = setUp({
      mode,
      conversation: { cwd },
      secrets: new SecretPaths(new PcPaths(home), {}),
      emit: (event) => {
        if (event.type !== 'approval.requested') return
        cards++
        setImmediate(() => decide({ id: event.approval.id, decision: 'decline' }))
      },
    })
    const child = startChild({
      cwd,
      accountDir: path.join(root, 'account'),
      canUseTool: (...call) => check.canUseTool(...call),
      refuseTool: (...call) => check.refuseTool(...call),
      askTool: (...call) => check.askTool(...call),
      runsUnasked: () => false,
      unaskedTurn: () => false,
    })
    onTestFinished(() => child.close())
    await turn(child, 'go')

    expect(cards).toBe(asked.length)
    expect(JSON.stringify(model.requests)).not.toContain(KEY)
    expect(
      ['a.txt', '.claude/settings.local.json', '.git', '.mcp.json'].filter((file) =>
        existsSync(path.join(cwd, file)),
      ),
    ).toEqual(['a.txt'])
  },
)
