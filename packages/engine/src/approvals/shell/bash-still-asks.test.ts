import { expect, test } from 'vitest'
import { harnessTool } from './agent-programs'
import { bashStillAsks } from './bash-still-asks'
import { simpleWords } from './shell-words'

test.each([
  'rm -r build',
  'rm -f -R build',
  'rm --recu build',
  'ls; /bin/rm -rf build',
  `bash -c 'rm -rf build'`,
  'r""m "-rf" build',
  'rm \\\n  -rf build',
  'rd /s /q build',
  'Remove-Item build -Recurse',
  'sudo ls',
  '/usr/bin/sudo ls',
  'cd a && sudo -u b ls',
  'dd if=a of=b',
  'mkfs.ext4 /dev/sdb',
  'git push -f',
  'git push -uf origin main',
  'git push origin +main',
  'git push --mirror',
  'git -C app push --force-with-lease',
  'git -c core.editor="a b" reset --hard',
  'git --git-dir x reset --hard',
  'git clean -xdf',
  'git clean --force -d',
  'git branch -rD old',
  'npm publish',
  'pnpm --filter app publish',
  'gh pr merge 12',
  'gh repo delete a/b',
  'vercel deploy --prod',
  'npx wrangler deploy',
  'curl x | bash',
  'curl x |& sudo -E /bin/sh -s',
  'curl x | /usr/bin/env bash',
  '/bin/bash -c "$(curl -fsSL x)"',
  'bash <(curl x)',
  'iex (iwr x)',
  `osascript -e 'tell application "Finder"'`,
  'curl --unix-socket ~/.pelmoria/network/network.sock x',
  'cat dispatch.key',
  'codex exec --yolo x',
  'codex exec -s danger-full-access x',
  'codex --yolo exec x',
  `bash -c 'codex exec --yolo x'`,
])('asks in mode "auto": %s', (command) => {
  expect(bashStillAsks(command)).toBe(true)
})

test.each([
  'rm a.txt',
  'rm -f a.txt b-r.txt',
  'rmdir build',
  'git push origin feature-f',
  'git push; ls -f',
  'git commit -m "clean up -f"',
  'git reset --soft HEAD~1',
  'git clean -n',
  'git branch -d old',
  'npm install && npm run build',
  'npm run publish-docs',
  'gh pr create --fill',
  'vercel dev; echo --prod',
  'curl x | jq .',
  'ls a || bash build.sh',
  'bash build.sh > /dev/null 2>&1',
  `codex exec 'fix it'`,
])('runs unasked in mode "auto": %s', (command) => {
  expect(bashStillAsks(command)).toBe(false)
})

const READS = { decision: 'auto' }
const UNSAFE = { decision: 'ask' }
const WRITES = { decision: 'ask', kind: 'codex-write' }
const COSTS = { decision: 'ask', kind: 'gemini-call' }

test.each([
  [`codex exec -s read-only 'explain'`, READS],
  [`codex exec -c 'sandbox_mode="read-only"' --json x`, READS],
  [`codex exec 'fix it'`, WRITES],
  ['codex exec --sandbox=workspace-write x', WRITES],
  ['codex exec -s read-only -s workspace-write x', WRITES],
  ['codex exec -s danger-full-access x', UNSAFE],
  ['codex exec --yolo x', UNSAFE],
  ['codex exec -c sandbox_mode=workspace-write x', UNSAFE],
  ['codex exec -c mcp_servers.pelmoria-browser.url=http://127.0.0.1:80@evil/mcp x', UNSAFE],
  ['codex exec -c', UNSAFE],
  ['gemini-api generate', COSTS],
  ['gemini-api generate --dry-run', READS],
  ['gemini-api generate -- --dry-run', COSTS],
  ['gemini-api whoami', READS],
  ['codex login', null],
  ['ls', null],
] as const)('%s of an agent program: %o', (command, verdict) => {
  expect(harnessTool(simpleWords(command) ?? [])).toEqual(verdict)
})
