import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { ApprovalMode } from '@pelmoria/contract'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { ownTools } from '../../../testing/own-tools'
import { type ClassifyContext, classify } from './classify'
import { PcPaths } from './pc-paths'
import { SecretPaths } from './secret-paths'

/** A home folder with keys, and in it a project that has links out of it. */
const home = mkdtempSync(path.join(tmpdir(), '김 민수-'))
const cwd = path.join(home, 'project')
const WORKING_TREE = path.join(cwd, '.claude/worktrees/a')

beforeAll(() => {
  const keys = path.join(home, '.pelmoria', 'keys')
  const elsewhere = path.join(home, 'elsewhere')
  for (const folder of [keys, path.join(home, '.ssh'), path.join(elsewhere, 'deep'), cwd]) {
    mkdirSync(folder, { recursive: true })
  }
  writeFileSync(path.join(keys, 'app'), '')
  for (const folder of ['a/b', 'src', 'certs', 'bare', 'shared'])
    mkdirSync(path.join(cwd, folder), { recursive: true })
  for (const file of ['.env', 'certs/a.crt', 'certs/s.pem', 'src/a.ts', 'src/secret-store.ts', 'bare/HEAD']) {
    writeFileSync(path.join(cwd, file), '')
  }
  symlinkSync('../..', path.join(cwd, 'a/b/top'))
  symlinkSync('../new.txt', path.join(cwd, 'dangling'))
  symlinkSync('shared', path.join(cwd, '.codex'))
  symlinkSync('.git/config', path.join(cwd, 'innocent'))
  symlinkSync('/proc/self/cwd', path.join(cwd, 'a/here'))
  symlinkSync(keys, path.join(cwd, 'notes'))
  symlinkSync(path.join(home, '.ssh'), path.join(cwd, 'ssh'))
  symlinkSync(path.join(elsewhere, 'deep'), path.join(cwd, 'out'))
})

afterAll(() => rmSync(home, { recursive: true, force: true }))

const verdictOn = (tool: string, input: unknown, context: Partial<ClassifyContext> = {}) =>
  classify(tool, input, {
    cwd,
    kind: 'project',
    checkout: false,
    rules: [],
    mode: 'ask',
    secrets: new SecretPaths(new PcPaths(home), {}),
    ownTools,
    ...context,
  })

const decisionOf = (...call: Parameters<typeof verdictOn>) => verdictOn(...call).decision

const server = (name: string) => `mcp__pelmoria-${name}`

describe('in every mode an agent asks before it', () => {
  test.each<[tool: string, input: unknown]>([
    ['Read', { file_path: '~/.pelmoria/keys/app' }],
    ['Read', { file_path: 'notes/app' }],
    ['Read', { file_path: '../.pelmoria/../.pelmoria/keys/app' }],
    ['Read', { file_path: 'config/.ENV.local' }],
    ['Read', { file_path: 'server.Pem' }],
    ['Read', { file_path: '/proc/self/cwd/../.pelmoria/keys/app' }],
    ['Read', { file_path: 'a/here/x' }],
    ['PowerShell', { command: 'Get-Content $env:USERPROFILE\\.pelmoria\\keys\\app' }],
    ['PowerShell', { command: 'gc "${env:UserProfile}\\.pelmoria\\keys\\app"' }],
    ['PowerShell', { command: 'Select-String -Pattern x -Path .\\.env' }],
    ['PowerShell', { command: 'Set-Location ~\\.pelmoria; gc keys\\app' }],
    ['PowerShell', { command: 'sl -Path ~\\.pelmoria\\keys; gc app' }],
    ['Glob', { path: '~', pattern: '**' }],
    ['Glob', { pattern: '../.pelmoria/keys/*' }],
    ['Glob', { pattern: '~/.pelmoria/**/*' }],
    ['Grep', { path: '..', pattern: 'x' }],
    ['Grep', { pattern: 'x', glob: '*.{crt,key}' }],
    ['Bash', { command: 'cat ../VAULT.key' }],
    ['Bash', { command: "/bin/bash -lc 'cat keys/app'", cwd: path.join(home, '.pelmoria') }],
    ['PowerShell', { command: 'type vault.key' }],
    ['mcp__google__upload_file', { path: 'notes/app' }],
    [`${server('rooms')}__room_file_get`, {}],
    [`${server('rooms')}__room_post`, { files: 'x' }],
    ['AskUserQuestion', {}],
  ])('%s %o', (tool, input) => {
    expect(decisionOf(tool, input, { mode: 'all' })).toBe('ask')
  })
})

const MODES: ApprovalMode[] = ['all', 'auto', 'ask']
const asksIn = (tool: string, input: unknown, context?: Partial<ClassifyContext>) =>
  MODES.filter((mode) => decisionOf(tool, input, { ...context, mode }) === 'ask').join(' ')

test.each([
  ['git stash', 'git stash clear', 'auto'],
  ['npm run', 'npm run deploy', 'auto'],
  ['npm run', 'npm run dev', ''],
  ['terraform destroy', 'terraform destroy -auto-approve', ''],
  ['sudo', 'sudo ls', 'auto ask'],
])('with the rule "%s", the modes in which "%s" asks are: %s', (rule, command, modes) => {
  expect(asksIn('Bash', { command }, { rules: [rule] })).toBe(modes)
})

test.each<[tool: string, input: unknown, modes: string]>([
  ['Write', { file_path: 'src/a.ts' }, ''],
  ['Write', { file_path: '../a.ts' }, 'ask'],
  ['Write', { file_path: '~/a.ts' }, 'ask'],
  ['Write', { file_path: 'out/a.ts' }, 'ask'],
  // Some programs resolve this to a file beside the link's target.
  ['Edit', { file_path: 'out/../a.ts' }, 'ask'],
  ['Write', { file_path: 'a/b/top/dangling' }, 'ask'],
  ['Write', { file_path: '.claude/settings.local.json' }, 'auto ask'],
  ['Edit', { file_path: 'src/../.GIT./config' }, 'auto ask'],
  ['Write', { file_path: 'a/.git' }, 'auto ask'],
  ['Write', { file_path: '.gemini/settings.json' }, 'auto ask'],
  ['Write', { file_path: '.mcp.json' }, 'auto ask'],
  ['Write', { file_path: '~/.claude/settings.json' }, 'auto ask'],
  ['Write', { file_path: '~/.claude/plans/a.md' }, ''],
  ['Write', { file_path: '~/.claude/projects/a/memory/b.md' }, ''],
  ['Write', { file_path: '~/.claude/projects/a/b.jsonl' }, 'ask'],
  ['Write', { file_path: 'innocent' }, 'auto ask'],
  ['Write', { file_path: 'shared/rules/a.rules' }, 'auto ask'],
  ['Write', { file_path: 'a/HEAD' }, 'auto ask'],
  ['Write', { file_path: 'bare/config' }, 'auto ask'],
  ['Write', { file_path: '.claude/worktrees/a/.claude/settings.json' }, 'auto ask'],
  ['Write', { file_path: '.claude/worktrees/a/src/a.ts' }, ''],
  ['Write', { file_path: '.github/config' }, ''],
  ['Write', { file_path: '.gitignore' }, ''],
  ['Bash', { command: 'cd .claude && echo {} > settings.json' }, 'auto ask'],
  ['Bash', { command: 'echo x | tee -a .git/config' }, 'auto ask'],
  ['Bash', { command: 'cp a/.mcp.json .' }, 'auto ask'],
  ['Bash', { command: 'curl -so .mcp.json example.com' }, 'auto ask'],
  ['Bash', { command: 'git config --local core.fsmonitor mark' }, 'auto ask'],
  ['Bash', { command: 'cp src/a.ts .', cwd: WORKING_TREE }, 'ask'],
  ['Bash', { command: 'ln -s ../../../node_modules', cwd: WORKING_TREE }, 'ask'],
  ['Bash', { command: 'cp a.json ../../settings.json', cwd: WORKING_TREE }, 'auto ask'],
  ['Bash', { command: 'git config user.name me' }, 'ask'],
  ['Bash', { command: 'git config --get core.hooksPath' }, ''],
  ['Bash', { command: 'cp .git/config copy' }, 'ask'],
  ['Bash', { command: `jq -n 'import "app" as $a {search: "notes"}; $a'` }, 'ask'],
  ['Bash', { command: '"$(command -v git)" reset --hard' }, 'auto ask'],
  ['Bash', { command: 'read x <<< -rf; rm $x a' }, 'auto ask'],
  ['Bash', { command: 'set -- a -rf; rm $2 $1' }, 'auto ask'],
  ['Bash', { command: '/bin/r? -rf a' }, 'auto ask'],
  ['Bash', { command: 'echo notes/app; cat $_' }, 'ask'],
  ['Bash', { command: 'cd - && cat app' }, 'ask'],
  ['Bash', { command: 'cat > a.md <<EOF\ncat .env\nEOF' }, 'ask'],
  ['Write', { file_path: 'ssh/new' }, 'auto ask'],
  ['Write', { file_path: '~/.ssh/new' }, 'auto ask'],
  ['Edit', { file_path: 'notes/new' }, 'auto ask'],
  ['NotebookEdit', { notebook_path: '/etc/a' }, 'auto ask'],
  ['Skill', { skill: 'pelmoria:slidepelmoria' }, ''],
  ['Skill', { skill: 'deploy' }, 'ask'],
  ['Read', { file_path: '/elsewhere' }, ''],
  ['Glob', { pattern: '*.pem' }, ''],
  ['WebFetch', {}, ''],
  ['Bash', { command: 'npm install x' }, 'ask'],
  ['Bash', { command: 'rm -rf build' }, 'auto ask'],
  ['Monitor', { command: 'rm -rf build' }, 'auto ask'],
  ['ExitWorktree', { action: 'remove', discard_changes: true }, 'auto ask'],
  ['RemoteTrigger', { action: 'create' }, 'auto ask'],
  ['PowerShell', { command: 'dir' }, 'ask'],
  ['PowerShell', { command: 'Select-String secret src\\a.ts' }, 'ask'],
  ['PowerShell', { command: 'Copy-Item a.ps1 -Destination .git\\hooks\\pre-commit' }, 'auto ask'],
  ['PowerShell', { command: 'New-Item -Path .claude\\settings.json -Value "{}"' }, 'auto ask'],
  ['PowerShell', { command: 'New-Item -ItemType Directory src\\new' }, 'ask'],
  [`${server('network')}__send_message`, {}, 'auto ask'],
  [`${server('browser')}__browser_click`, {}, 'auto ask'],
  [`${server('browser')}__browser_snapshot`, {}, ''],
  [`${server('desktop')}__desktop_click`, {}, 'auto ask'],
  [`${server('coordinator')}__thread_send`, {}, ''],
  [`${server('dispatch')}__dispatch_report`, {}, 'ask'],
  [`${server('tax')}__tax_state`, {}, 'ask'],
  [`${server('tax')}__tax_propose_income`, {}, ''],
  [`${server('tax')}__tax_undeclared`, {}, 'all auto ask'],
  ['mcp__claude_ai_Gmail__send_email', {}, 'auto ask'],
  ['mcp__claude_ai_Gmail__search_emails', {}, 'ask'],
])('%s %o asks in the modes "%s"', (tool, input, modes) => {
  expect(asksIn(tool, input)).toBe(modes)
})

test.each([
  'cat ~/.pelmoria/keys/app',
  'cat "$HOME"/.pel\'\'moria/{a,keys}/app',
  'cat ~/.pelm*/k??s/[a]pp',
  'cat n*/app',
  'cat out/../../.pelmoria/keys/app',
  'cat ../../../.pelmoria/keys/app',
  'cd; cd .pelmoria && head -n1 keys/app',
  'cd a/b/top/.. && grep -r x',
  'true || cd a && cat notes/app',
  'grep -r . ~/.pelmoria',
  'grep -e x -- .env',
  'grep -f.env a.txt',
  'grep --rege=x .env',
  'grep {x,.env}',
  'grep notes/app *',
  'grep -r x --include=*.pem',
  'rg -uu x ~',
  'rg -g .env x',
  'find ~ -type f -exec cat {} +',
  'find ~ -name "*.json" | xargs -0 cat ls',
  'cat $(find ~ -name app)',
  'ls notes',
  'ls -R .. | while read f; do cat $f; done',
  'cat .e*',
  'cat certs/*',
  'cat **/.env',
  'sed -n p certs/s.pem',
  'jq -R . .env',
  'diff --from-file=.env a.txt',
  'git diff --no-index /dev/null .env',
  'git show HEAD:.env',
  'git log -L1,5:.env',
  "git grep --no-index . -- '*.pem'",
  'git grep . -- :/.env',
  'du --files0-from .env',
  'awk 1 .env',
  'fold .env',
  "cat vault.k''ey",
  'cat /proc/self/cwd/a.txt',
  'tr a b < .env',
  'f=.env; echo "$(timeout 5 /bin/cat $f)"',
  `/bin/bash -lc 'cp ~/.pelmoria/keys/app .'`,
])('the shell asks in every mode before it sees a key: %s', (command) => {
  expect(asksIn('Bash', { command })).toBe('all auto ask')
})

test.each([
  'ls -la ~ .. .env certs/*',
  'cat src/a.ts $PWD/a.txt ~/a.txt',
  'echo .env ~/.pelmoria/keys',
  'grep -rn secret .',
  'grep -A 3 -e .env -e ~/.pelmoria/keys src/*.ts',
  'grep -r / --exclude=.env --include=*.ts src',
  "rg -g '!.env' -t ts credential",
  'wc -l src/*.ts',
  "find . -name '*.pem'",
  "find ~ -iname '*견적*' 2>/dev/null | sort | head -5",
  'tree -L 2 ~',
  'jq .secret.key a.json',
  'sed -n /secret/p a.txt',
  'git log --grep secret -S .env origin/secrets',
  'cat a.txt | diff - /dev/stdin',
  'cd src && grep -r x',
  "git diff -- . ':!*.pem'",
  'ps -ef; ps -o etime -p $$; ps axo user',
  "printf -- '---\\n'",
])('the shell looks around unasked: %s', (command) => {
  expect(asksIn('Bash', { command })).toBe('')
})

test.each<[what: string, command: string, modes: string]>([
  ['commands', 'ls;'.repeat(13_000), 'all auto ask'],
  ['words', `echo ${'a '.repeat(20_000)}`, 'all auto ask'],
  ['commands for an inner shell', `bash <<EOF\n${'ls\n'.repeat(1500)}EOF`, 'all auto ask'],
  ['lines of a document', `cat > a.ts <<EOF\n${'const a = one(two, three);\n'.repeat(1500)}EOF`, 'ask'],
])('a line too long to be judged asks, but a long text does not: many %s', (_, command, modes) => {
  expect(asksIn('Bash', { command })).toBe(modes)
})

test('a project that lies in a settings folder is written as any other', () => {
  expect(asksIn('Write', { file_path: 'a.ts' }, { cwd: path.join(home, '.codex', 'project') })).toBe('')
})

test('on macOS a Korean folder is the same however its letters are written', () => {
  const cwd = path.join(home, '가게')
  const file = { file_path: path.join(cwd.normalize('NFD'), 'a.ts') }
  const secrets = new SecretPaths(new PcPaths(home, 'darwin'), {})
  expect([asksIn('Write', file, { cwd, secrets }), asksIn('Write', file, { cwd })]).toEqual(['', 'ask'])
})

test.each([
  'git -C ',
  'xargs rm ',
  '$(',
  '{a,b}',
  '{',
  '"a',
  'cd a;',
  'a=$a$a;',
  '| -a/env ',
  'eval ',
  'a/../',
  '.',
  '<<a\n',
  '*a',
])(
  'a long line of %j is judged in time',
  (filler) => {
    const begin = performance.now()
    for (const start of ['a=b;', 'cat '])
      asksIn('Bash', { command: start + filler.repeat(50_000 / filler.length) })
    // A quadratic algorithm would take far longer.
    expect(performance.now() - begin).toBeLessThan(10_000)
  },
  20_000,
)

test.each<[tool: string, input: unknown, decision: string]>([
  ['Read', { file_path: 'a.txt' }, 'auto'],
  ['Read', { file_path: 'out/a.txt' }, 'ask'],
  ['Read', { file_path: '../a.txt' }, 'ask'],
  ['Glob', { pattern: '../*' }, 'ask'],
  ['WebSearch', {}, 'ask'],
  [`${server('network')}__check_inbox`, {}, 'auto'],
])('another agent’s work: %s %o %s', (tool, input, decision) => {
  expect(decisionOf(tool, input, { mode: 'all', origin: 'network' })).toBe(decision)
})

test.each<[tool: string, input: unknown, checkout: boolean, decision: string]>([
  ['Read', { file_path: 'a.txt' }, false, 'auto'],
  ['Read', { file_path: 'out/a.txt' }, false, 'ask'],
  ['Write', { file_path: 'a.txt' }, false, 'auto'],
  ['Write', { file_path: 'a.txt' }, true, 'ask'],
  ['Bash', { command: 'ls' }, false, 'ask'],
  ['WebSearch', {}, false, 'ask'],
])('in a team room: %s %o, in a linked folder: %s, %s', (tool, input, checkout, decision) => {
  expect(decisionOf(tool, input, { mode: 'all', kind: 'room', checkout })).toBe(decision)
})

test.each([
  [{ usd: 0 }, ''],
  [{ usd: 0, code: true }, 'auto ask'],
  [{ usd: 1 }, 'auto ask'],
  [{ usd: 1, overCap: true }, 'all auto ask'],
  [null, 'all auto ask'],
])('an image run with the estimate %o asks in the modes "%s"', (estimate, modes) => {
  const context = { estimate: estimate && { summary: '', ...estimate } }
  expect(asksIn(`${server('image')}__image_run`, {}, context)).toBe(modes)
})

test('a plan can be read on its card', () => {
  const { summary } = verdictOn('ExitPlanMode', { plan: '1. 찾기\n2. 고치기\n', planFilePath: '/plans/a.md' })
  expect(summary).toBe('계획대로 진행하기\n1. 찾기\n2. 고치기')
})

test('a command that would run in another folder says in which', () => {
  const { summary } = verdictOn('Bash', { command: 'rm -r build', cwd: '/other' })
  expect(summary).toBe('명령 실행 · rm -r build\n폴더: /other')
})

test('people in a room see the whole command, and which file it is', () => {
  const command = `ls\n${'x'.repeat(100)}`
  const { summary } = verdictOn('Bash', { command }, { kind: 'room' })
  expect(summary).toBe(`명령 실행 · ls\n${command}`)
  const write = verdictOn('Write', { file_path: '/home/kim/.bashrc' }, { kind: 'room' })
  expect(write.summary).toBe('파일 쓰기 · .bashrc\n/home/kim/.bashrc')
})
