/*
 * Measures how long the engine takes to decide whether a shell command may run without asking, in
 * the modes "ask" and "auto". The check is built directly from its parts on a new database,
 * without an engine or an agent around it. Both measurements share this check and its settings and
 * differ only in the mode that they set first.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import type { ApprovalMode } from '@pelmoria/contract'
import { ApprovalSettings } from '../src/approvals/approval-settings'
import { ApprovalStore } from '../src/approvals/approval-store'
import { PcPaths } from '../src/approvals/check/pc-paths'
import { PermissionCheck } from '../src/approvals/check/permission-check'
import { SecretPaths } from '../src/approvals/check/secret-paths'
import { openDb, Settings, systemClock } from '../src/core'
import { ownTools } from '../testing/own-tools'

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))

const db = openDb(path.join(folder, 'engine.db'))
const approvalSettings = new ApprovalSettings(new Settings(db))
/**
 * The first argument describes a plain project conversation that has no network turn behind it.
 * Its functions do nothing or report nothing, so the time belongs to the check itself.
 */
const check = new PermissionCheck(
  {
    key: 'project:1',
    kind: 'project',
    cwd: folder,
    checkout: false,
    isThread: false,
    personsCoordinator: null,
    turn: { network: false, tag: null, at: 0, interrupted: false },
    childCwd: '',
    lastNetwork: false,
    wokenFor: null,
    networkAgents: new Map(),
    liveNetworkAgents: new Set(),
    knownAgents: new Set(),
    lacks: () => false,
    refuseInHandoff: () => null,
    log: () => {},
    refreshView: () => {},
    makeOriginStricter: () => {},
  },
  {
    approvals: new ApprovalStore(db, systemClock),
    approvalSettings,
    secrets: new SecretPaths(new PcPaths(homedir()), {}),
    ownTools,
    emit: () => {},
  },
)

/**
 * The command joins a pipe, `&&`, a quoted pattern, a redirection and a semicolon, so that the
 * check has real shell syntax to take apart. It is repeated below, which doubles the work.
 */
const LINE =
  'git log --oneline -20 -- packages/engine | grep -v "merge" && rg -n \'class \\w+\' src 2>/dev/null; '
const command = LINE.repeat(2)

const thousandChecks = (mode: ApprovalMode) => async () => {
  // Set when the measurement runs and not when it is defined. Otherwise the mode defined last
  // would hold for both.
  approvalSettings.setMode(mode)
  const begin = performance.now()
  for (let i = 0; i < 1000; i++) check.runsUnasked('Bash', { command })
  return performance.now() - begin
}

export default {
  '1,000 checks of a command of 200 characters in mode "ask"': { aim: 1000, run: thousandChecks('ask') },
  '1,000 checks of a command of 200 characters in mode "auto"': { aim: 1000, run: thousandChecks('auto') },
}
