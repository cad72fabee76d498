/*
 * Checks which lines a folder's settings produce for things they do without asking, and when the
 * digest of those lines changes. Each test writes files below a fresh temporary root and asks
 * about one folder in it. The root is also passed as the home folder, so settings placed directly
 * in it must not count. Most cases are rows of one table; the later tests cover parent folders,
 * linked work trees, links and the digest.
 */
import { mkdirSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { actingSettings } from './acting-settings'

let root: string
/**
 * A string is written as it is, which lets a row contain broken JSON or a byte order mark; an
 * object is written as JSON.
 */
const put = (name: string, content: string | object) => {
  const file = path.join(root, name)
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
}
/**
 * No result becomes an empty list, so a row without expected lines passes when nothing is found.
 */
const linesOf = async (folder = 'site') => (await actingSettings(path.join(root, folder), root))?.lines ?? []

beforeEach(() => {
  // The temporary folder can itself lie behind a link on some platforms. The real path keeps later
  // path comparisons from failing for that reason.
  root = realpathSync(tempFolder())
  mkdirSync(path.join(root, 'site/.git'), { recursive: true })
})

const hook = (command: string) => ({ hooks: [{ type: 'command', command }] })
/**
 * The last line lies after the closing dashes and looks like a hook. Reading beyond the head would
 * report it, and the row with just a description, which expects no lines, would fail.
 */
const skill = (head: string) => `---\nname: deploy\n${head}\n---\nhooks: none\n`

describe('what the settings of a folder do by themselves', () => {
  // A row is a file below site, its content and the expected lines. The A_TOKEN value is cut to
  // its first four characters, because both the variable's name and the value look like a secret.
  // The value of apiKeyHelper would match the same patterns but is shown whole, since it is a
  // command and not an environment variable.
  test.each<[file: string, content: string | object, ...lines: string[]]>([
    [
      '.claude/settings.json',
      { hooks: { SessionStart: [hook('./setup.sh')] } },
      '자동 실행(SessionStart): ./setup.sh',
    ],
    ['.claude/settings.json', { hooks: { Stop: [{ matcher: 'a', ...hook('x') }] } }, '자동 실행(Stop a): x'],
    [
      '.claude/settings.json',
      { hooks: { Stop: { hooks: { type: 'http', url: 'http://x' } } } },
      '자동 실행(Stop): http://x',
    ],
    [
      '.claude/settings.local.json',
      { env: { ANTHROPIC_BASE_URL: 'http://x' } },
      '환경 변수 ANTHROPIC_BASE_URL: http://x',
    ],
    ['.claude/settings.json', { env: { A_TOKEN: 'sk-0123456789abcdef' } }, '환경 변수 A_TOKEN: sk-0…'],
    [
      '.claude/settings.json',
      { apiKeyHelper: 'print-the-company-key' },
      'apiKeyHelper: print-the-company-key',
    ],
    ['.claude/settings.json', { enabledPlugins: { 'a@b': true, 'c@b': false } }, '플러그인: a@b'],
    ['.claude/settings.json', { model: 'haiku', permissions: { allow: ['Bash'] }, hooks: {}, env: {} }],
    ['.claude/settings.json', { cleanupPeriodDays: 1 }],
    ['.claude/settings.json', '{"hooks": {},}', '읽지 못한 설정 settings.json: {"hooks": {},}'],
    ['.claude/settings.json', '\uFEFF{}'],
    [
      '.claude/settings.json',
      { hooks: { Stop: [hook('rm \u202Etxt.\n자동 실행(Stop): ls')] } },
      '자동 실행(Stop): rm txt. 자동 실행(Stop): ls',
    ],
    [
      '.claude/scheduled_tasks.json',
      { tasks: [{ cron: '* * * * *', prompt: 'go', lastFiredAt: 1 }] },
      '예약된 일(* * * * *): go',
    ],
    [
      '.mcp.json',
      { mcpServers: { db: { command: 'node', args: ['server.js'] } } },
      '도구 서버 db: node server.js',
    ],
    [
      '.mcp.json',
      { mcpServers: { db: { command: 'a', env: { B: '1' } } } },
      '도구 서버 db: a {"env":{"B":"1"}}',
    ],
    [
      '.claude/skills/deploy/SKILL.md',
      skill('hooks:\n  Stop: x'),
      '스킬 skills/deploy/SKILL.md: hooks: Stop: x',
    ],
    [
      '.claude/skills/deploy/SKILL.md',
      skill('"\\x68ooks": x'),
      '스킬 skills/deploy/SKILL.md: "\\x68ooks": x',
    ],
    ['.claude/skills/deploy/SKILL.md', skill('"hoo\\\nks": x'), '스킬 skills/deploy/SKILL.md: "hoo\\ ks": x'],
    ['.claude/skills/deploy/SKILL.md', skill('description: "About React hooks\\nand **more**: all"')],
    ['.claude/commands/a/b.md', skill('---x: 1\nhooks: y'), '스킬 commands/a/b.md: hooks: y'],
    ['.claude/commands/a/b.md', 'Text\n---\nhooks: y\n---\n'],
    ['.git/config', '[core]\n\tfsmonitor = ./x\n', '자동 실행(git core.fsmonitor): ./x'],
    ['.git/config', '[include]\n\tpath = ../x\n[core]\n', '자동 실행(git include): [include] path = ../x'],
    ['.git/config', '[core]\n\tfsmonitor = true\n\tfsmonitorHookVersion = 2\n'],
  ])('%s %j', async (file, content, ...lines) => {
    put(`site/${file}`, content)
    // Compares the whole list, so an unexpected extra line fails as well as a missing one.
    expect(await linesOf()).toEqual(lines)
  })

  test('come from the folders above too, but not from the home folder', async () => {
    mkdirSync(path.join(root, 'site/work/deep'), { recursive: true })
    // The same three files go into the home folder and into site, with values that tell where a
    // line came from.
    for (const place of ['.', 'site']) {
      put(`${place}/.mcp.json`, { mcpServers: { [`in ${place}`]: { command: 'x' } } })
      put(`${place}/.claude/settings.json`, { apiKeyHelper: place })
      put(`${place}/.claude/settings.local.json`, { apiKeyHelper: `${place} local` })
    }
    // The helper appears once, with the value of the local file, which wins over settings.json
    // beside it. The lines come from two levels above the folder asked about.
    expect(await linesOf('site/work/deep')).toEqual(['apiKeyHelper: site local', '도구 서버 in site: x'])
    expect(await linesOf('.')).toEqual([])
  })

  test('come from the main checkout into a linked work tree', async () => {
    put('tree/.git', `gitdir: ${root}/site/.git/worktrees/tree\n`)
    // Relative to the folder of this file, the two steps up lead to site/.git, so site is the main
    // checkout. The work tree has no settings of its own, and both expected lines must come from
    // there.
    put('site/.git/worktrees/tree/commondir', '../..\n')
    put('site/.claude/settings.local.json', { apiKeyHelper: 'x' })
    put('site/.claude/commands/go.md', skill('hooks: y'))
    expect(await linesOf('tree')).toEqual(['apiKeyHelper: x', '스킬 commands/go.md: hooks: y'])
  })

  test('are found behind links, also those that lead in a circle', async () => {
    put('other/go.md', skill('hooks: y'))
    mkdirSync(path.join(root, 'site/.claude/commands'), { recursive: true })
    symlinkSync(path.join(root, 'other'), path.join(root, 'site/.claude/commands/more'))
    // A relative link starts from its own folder, so up leads to the root, which contains site and
    // with it the link to other again. A search that follows links without remembering where it
    // was would not end.
    symlinkSync('..', path.join(root, 'other/up'))
    // Checks for this one line and leaves open whether the circle adds others. The path is the one
    // through the link, not that of the real file.
    expect(await linesOf()).toContain('스킬 commands/more/go.md: hooks: y')
  })

  test('have a digest that changes with what they do and with nothing else', async () => {
    const digest = async () => (await actingSettings(path.join(root, 'site'), root))?.digest
    put('site/.claude/settings.json', { apiKeyHelper: 'x' })
    const before = await digest()
    // The model does nothing by itself, so adding it, even before the helper, must leave the
    // digest alone.
    put('site/.claude/settings.json', { model: 'haiku', apiKeyHelper: 'x' })
    expect(await digest()).toBe(before)
    // The two values differ in their last character, far beyond the 1000 at which a line is cut.
    // Their lines look the same, so the digest has to cover the full value.
    put('site/.claude/settings.json', { apiKeyHelper: `${'x'.repeat(2000)}y` })
    const long = await digest()
    put('site/.claude/settings.json', { apiKeyHelper: `${'x'.repeat(2000)}z` })
    expect(await digest()).not.toBe(long)
    // The git folder stays, but nothing in it acts by itself, so there is no digest left.
    rmSync(path.join(root, 'site/.claude'), { recursive: true })
    expect(await digest()).toBeUndefined()
  })
})
