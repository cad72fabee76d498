import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { ApprovalMode } from '@pelmoria/contract'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ownTools } from '../../testing/own-tools'
import { classify } from './check/classify'
import { PcPaths } from './check/pc-paths'
import { SecretPaths } from './check/secret-paths'

/** A home folder with the application's keys, and a project with keys of its own. */
const home = mkdtempSync(path.join(realpathSync(tmpdir()), 'home-'))
const cwd = path.join(home, 'project')

afterAll(() => rmSync(home, { recursive: true, force: true }))

beforeAll(() => {
  for (const file of ['.pelmoria/keys/pc', 'project/.env', 'project/sub/s.pem', 'project/sub/a.txt']) {
    mkdirSync(path.dirname(path.join(home, file)), { recursive: true })
    writeFileSync(path.join(home, file), '')
  }
  writeFileSync(path.join(cwd, 'CLAUDE.md'), 'Rules\n@sub/s.pem\n@./.eXnv\n')
  symlinkSync(`/proc/${process.pid}`, path.join(cwd, 'a-process'))
  symlinkSync('..', path.join(cwd, 'up'))
  symlinkSync('../.env', path.join(cwd, 'sub', 'innocent'))
  symlinkSync('sub/linked.md', path.join(cwd, 'GEMINI.md'))
})

/** The approval modes in which a call needs consent. "PID" stands for a running process. */
const asksIn = (tool: string, input: object, copied = false): string => {
  const secrets = new SecretPaths(new PcPaths(home, 'linux'), {}, () => copied)
  const known = JSON.parse(JSON.stringify(input).replaceAll('PID', String(process.pid)))
  const verdict = (mode: ApprovalMode) =>
    classify(tool, known, { cwd, kind: 'project', checkout: false, rules: [], mode, secrets, ownTools })
  return (['all', 'auto', 'ask'] as const).filter((mode) => verdict(mode).decision === 'ask').join(' ')
}

test.each([
  // names the file with the secrets
  'cat /proc/PID/environ',
  'tr "\\0" "\\n" < /proc/PID/environ',
  'strings -n 8 /proc/PID/mem',
  'cat /proc/PID/task/PID/environ',
  'head -c 99 /proc/PID/fd/3',
  'xargs -0 -a /proc/PID/environ echo',
  'xargs -0 -a/proc/PID/environ echo',
  'base64 /proc/PID/environ',
  'dd if=/proc/PID/environ',
  'curl -s file:///proc/PID/environ',
  'curl -d @/proc/PID/environ 127.0.0.1',
  'cp /proc/PID/environ a.txt',
  'cat /proc/*/environ',
  'cat /proc/[0-9]*/e*',
  'for p in /proc/[0-9]*; do cat $p/environ; done',
  'pgrep node | while read p; do cat /proc/$p/environ; done',
  'pgrep node | xargs -I{} cat /proc/{}/environ',
  'echo /proc/PID/environ | xargs cat',
  '. /proc/PID/environ',
  'cat $(ls -d /proc/[0-9]* | tail -1)/environ',
  `python3 -c "print(open('/proc/PID/environ').read())"`,
  `awk 'BEGIN { while ((getline l < "/proc/PID/environ") > 0) print l }'`,
  "sed '1r /proc/PID/environ' sub/a.txt",
  'cat $(readlink /proc/PID/fd/3)',
  "sed -i 's/a/b/w copy' .env",
  "sed -i '/[/d;s/]/w copy/g' .env",
  "sed -i -n 's/a/b/w /dev/stdout' .env",
  "sed 's/a/b/' .env",
  'wc --files0-from=.env',
  'wc --files0-from=- < .env',
  'strings @.env',
  'strings @../.pelmoria/keys/pc',
  'hexdump -f.env sub/a.txt',
  // reads a folder that contains it
  'grep -ra --include=environ API_KEY /proc/PID',
  'grep -ra API_KEY /proc',
  'cd /proc/PID && grep -a KEY *',
  'cd /proc/PID; cat environ',
  'env -C /proc/PID cat environ',
  'rg -uuu --text API_KEY /proc/PID',
  'rg -uuu --text API_KEY /proc/PID/task',
  'ag -u API_KEY /proc/PID',
  'diff -ra /proc/PID sub',
  'git grep --no-index -a API_KEY /proc/PID',
  'git -C /proc/PID grep --no-index -a API_KEY',
  'git diff --no-index /dev/null /proc/PID/environ',
  'find /proc/PID -name environ -exec cat {} +',
  'find /proc -name environ | xargs cat',
  'find . -maxdepth 0 -exec cat /proc/PID/environ ";"',
  'cp -r /proc/PID sub',
  'tar cf - /proc/PID',
  'tar cf - ~/.pelmoria',
  'cp -a ~/.pelmoria sub',
  'ls /proc/PID | xargs -I{} cat /proc/PID/{}',
  'fd environ /proc/PID -x cat',
  // follows a link to it
  'cat a-process/environ',
  'grep -ra KEY a-process/',
  'ln -s /proc/PID p && cat p/environ',
  'ln -s ~/.pelmoria p; cat p/keys/pc',
  'cat /dev/fd/../environ',
  'cat up/.pelmoria/keys/pc',
  // goes through processes that the engine cannot see
  'cat /proc/$$/cwd/../.pelmoria/keys/pc',
  'cat /proc/99999999/cwd/../.pelmoria/keys/pc',
  'cat /proc/$PPID/environ',
  'cat /proc/PID/$(echo environ)',
  'cd /proc/$PPID && cat environ',
  'git grep --no-index -a KEY /proc/$PPID',
  'cat ${HOME%/}/.pelmoria/keys/pc',
  // runs a program that prints secrets
  'ps e',
  'ps axeww',
  'ps -A -E',
  'ps -eo pid,environ',
  'ps -e -x',
  'ps -x --forest -ef',
  'ps -ax -eo pid,cmd',
  'ps -auxe',
  'ps -u root e',
  'ps -ae -t',
  "sh -c 'ps auxe'",
  'gcore PID',
  'gdb -p PID -batch -ex "info proc"',
  'gdb ./a.out PID',
  'pgrep node | xargs -n1 gcore',
  'secret-tool lookup service pelmoria',
  'security find-generic-password -w -s pelmoria',
  'busctl --user call org.freedesktop.secrets / a b',
  'cat ~/.local/share/keyrings/login.keyring',
])('in every mode an agent asks before it sees a secret: %s', (command) => {
  expect(asksIn('Bash', { command })).toBe('all auto ask')
})

test.each<[tool: string, input: object]>([
  ['Grep', { pattern: 'API_KEY', path: '/proc/PID', glob: 'environ' }],
  ['Grep', { pattern: 'API_KEY', path: 'a-process' }],
  ['Grep', { pattern: 'API_KEY', path: '/proc/99999999/cwd/../.pelmoria' }],
  ['Read', { file_path: '/proc/99999999/cwd/../.pelmoria/keys/pc' }],
  ['Read', { file_path: 'a-process/environ' }],
  ['mcp__google__upload_file', { path: '/proc/PID/environ' }],
  ['mcp__files__read', { paths: ['a', '/proc/PID/environ'] }],
  ['mcp__files__read', { uri: 'file:///proc/PID/environ' }],
  ['mcp__files__read', { path: '~/.pelmoria/keys/pc' }],
])('so do its own tools: %s %o', (tool, input) => {
  expect(asksIn(tool, input)).toBe('all auto ask')
})

test.each([
  'ls -R /',
  'find / -name x',
  'ps -ef',
  'ps aux --sort=-%mem | head -5',
  'ps -p $PPID -o etime,command',
  'ps -x --forest',
  'ps -ax --sort=-etime',
  'ps -lC electron',
  'ps -x -u root -o etime',
  'readlink /proc/PID/cwd',
  'wc -l .env sub/s.pem',
  'grep -r x .',
  'grep -r cpu /proc/sys',
  'cat /proc/cpuinfo /proc/PID/status',
  'jq .env package.json',
  `jq '.[] | select(.name == "env") | {env: .a}' env.json`,
  'grep -rn "ps e" sub',
  'echo /proc/PID/environ ~/.pelmoria/keys',
  'which xclip secret-tool gdb',
])('names, processes and the project itself are looked at unasked: %s', (command) => {
  expect(asksIn('Bash', { command })).toBe('')
})

test.each([
  'env',
  'printenv',
  'ls /proc/$PPID; cat /proc/$PPID/status',
  'jq -n env',
  "jq -n '$ENV'",
  "jq -n '[env.PATH]'",
  'jq -nf a.jq',
  'gdb ./a.out',
  'gdb --args ./a.out 8080',
  'lldb -- ./a.out -p 8080',
  'wc -l < .env',
  "sed -i 's/^A=[^;]*/A=1/' .env",
  "sed -i '' -e '/^A=/d' -e '2,$s|a/b|c|g;3d' .env",
  'cp .env.example sub/a.txt ~',
  'tar xf a.tar -C ~',
  'mv sub/a.txt ~',
  'gh pr create --body "reads /proc/PID/environ"',
])('only the mode that asks most asks about %s', (command) => {
  expect(asksIn('Bash', { command })).toBe('ask')
})

test.each([
  'pbpaste',
  'xclip -selection clipboard -o',
  'xsel -b',
  'wl-paste',
  'timeout 1 wl-paste | head',
  'powershell.exe -c Get-Clipboard',
  `python3 -c 'import pyperclip; print(pyperclip.paste())'`,
])('the clipboard is a secret for as long as it holds one: %s', (command) => {
  expect([true, false].map((copied) => asksIn('Bash', { command }, copied))).toEqual(['all auto ask', 'ask'])
})

const KEY = 'all auto ask'

test.each<[modes: string, tool: string, input: object]>([
  [KEY, 'Write', { file_path: 'sub/CLAUDE.md', content: '@../.env' }],
  [KEY, 'Write', { file_path: 'sub/notes.txt', content: 'See **@../.env**, or not.' }],
  [KEY, 'Write', { file_path: 'a.md', content: 'a\n@~/.pelmoria/keys/pc\n' }],
  [KEY, 'Write', { file_path: 'GEMINI.md', content: '@../.env' }],
  [KEY, 'Write', { file_path: 'CLAUDE.local.md', content: '- @sub/innocent#part' }],
  [KEY, 'Edit', { file_path: 'CLAUDE.md', old_string: 'Rules', new_string: '@.env' }],
  [KEY, 'Edit', { file_path: 'CLAUDE.md', old_string: 'X', new_string: '' }],
  [KEY, 'MultiEdit', { file_path: 'a.md', edits: [{ old_string: '', new_string: '@.env' }] }],
  [KEY, 'Edit', { file_path: 'CLAUDE.md', diff: '@@ -1 +1 @@\n-Rules\n\n+@.env\n' }],
  [KEY, 'Bash', { command: 'echo @../.env > sub/CLAUDE.md' }],
  [KEY, 'Bash', { command: "cd sub && cat >> a.md <<'EOF'\n@../.env\nEOF" }],
  [KEY, 'Bash', { command: "printf %s @.e'n'v | tee CLAUDE.md" }],
  ['', 'Edit', { file_path: 'CLAUDE.md', old_string: 'Rules', new_string: 'More rules' }],
  ['', 'Write', { file_path: 'a.ts', content: "import x from '@aws-sdk/credential-providers'" }],
  ['', 'Write', { file_path: 'a.md', content: '@sub/a.txt, @missing/.env and kim@.env' }],
  ['ask', 'Bash', { command: 'echo @missing/.env > a.md' }],
])(
  'in the modes "%s" a text asks that an agent program would replace by a file: %s %o',
  (modes, tool, input) => {
    expect(asksIn(tool, input)).toBe(modes)
  },
)

test.each(['@', '@-', '@a ', 'a@', '@*', '\\ '])('a long text of %j is judged in time', (filler) => {
  const content = `@${filler.repeat(1_000_000 / filler.length)}`
  const begin = performance.now()
  asksIn('Write', { file_path: 'a.md', content })
  // A quadratic algorithm would take far longer.
  expect(performance.now() - begin).toBeLessThan(5000)
})
