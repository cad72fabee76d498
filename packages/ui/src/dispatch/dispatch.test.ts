/*
 * Checks three pure helpers without drawing anything: the text lines made from an agent's report,
 * the arguments chosen for an order, and the install command. Much of the input is malformed on
 * purpose, since these helpers must drop or refuse it rather than throw.
 */
import { expect, test } from 'vitest'
import { agentInstallCommand } from './install-command'
import { argsFor } from './order-args'
import { reportLines } from './report-lines'

test.for([
  [
    'system.summary',
    { hostname: 'POS', memory: { total: 16 * 1024 ** 3 } },
    ['POS · ? ? · 에이전트 ?', '메모리 16.0 GB'],
  ],
  ['system.summary', 'no record', []],
  [
    'network.check',
    { host: 'db', dns_ok: false, port: 1, error: 'nxdomain' },
    ['db — 이름 풀이 실패', 'nxdomain'],
  ],
  [
    'network.check',
    { host: 'db', dns_ok: true, dns_ms: 2, port: 1 },
    ['db — 이름 풀이 2ms · 포트 1 연결 안 됨'],
  ],
  ['printers.list', null, ['프린터 없음']],
  [
    'printers.list',
    { printers: ['A', 7, { name: 'B', jobs: 1, status: ['paper_jam', 'constructor'] }] },
    ['A', 'B — 대기 1개 · 용지 걸림, constructor'],
  ],
  [
    'processes.top',
    { top: [{ name: 'a', pid: 1, memory: 1.5 * 1024 ** 2, hung: true }] },
    ['a (PID 1) — 2 MB · 응답 없음'],
  ],
  ['events.recent', { events: [{ time: 't', id: 7, message: 'm' }] }, ['t 7 — m']],
  ['app.logs', { lines: ['a'.repeat(401), {}] }, ['a'.repeat(400)]],
  ['reboot', {}, []],
] as const)('the report of %s: %j', ([action, result, lines]) => {
  expect(reportLines(action, result)).toEqual(lines)
})

test('a name that left the allow list gives way to the first, and without any there is no order', () => {
  const agent = { choices: { hosts: ['db', 'pos'], services: [], apps: [] } }
  expect(argsFor('network.check', agent, { host: 'pos' })).toEqual({ host: 'pos' })
  expect(argsFor('network.check', agent, { host: 'gone' })).toEqual({ host: 'db' })
  expect(argsFor('app.logs', agent, {})).toBeNull()
})

test('the installer is checked before it runs, and nothing odd gets into its command', () => {
  const downloads = { base: 'https://get.example/next/agent', sha256: 'a'.repeat(64) }
  expect(agentInstallCommand('AB-12', 5, downloads)).toMatch(
    /ps1\?v=5' -OutFile \$f; if \(\(Get-FileHash .*'a{64}'\) { throw .*}; powershell .* -Code AB-12 -Name "PC 이름"$/,
  )
  expect(agentInstallCommand('AB-12', 5, { ...downloads, sha256: '' })).toContain('-OutFile $f; powershell')
  // The semicolon and the space would begin a second command, so the code is refused, not escaped.
  expect(agentInstallCommand('A; calc', 5, downloads)).toBeNull()
  // One of these is not https, and another has a quote that would end the quoted string in the
  // command.
  for (const base of ['', 'http://get.example', "https://get.example/'; calc"]) {
    expect(agentInstallCommand('AB', 5, { ...downloads, base })).toBeNull()
  }
})
