/*
 * Measures how long the event loop stands still while the disk check surveys fifty work trees. The
 * repository is complete before the engine is created, and `disk-hygiene` is the only check passed
 * in. `longestStall` starts it by hand and takes the approval card as its end.
 */
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { idleRepository } from '@pelmoria/stand-ins/idle-repository'
import { createEngine } from '../src/assembly/create-engine'
import diskHygiene from '../src/checks/built-in/disk-hygiene'
import { NO_AGENT_JOBS } from '../testing/no-agent-jobs'

const WORKTREES = 50

/**
 * The temporary folder can be a symbolic link, as on macOS, while git reports resolved paths.
 * Resolving it first keeps the two equal.
 */
const root = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))
const dir = path.join(root, 'site')
/**
 * Spreads the files over ten folders of twenty: number 37 becomes `src/7/37.ts`.
 */
const files = Array.from({ length: 200 }, (_, i) => [`src/${i % 10}/${i}.ts`, `export default ${i}\n`])
const repository = idleRepository(dir, Object.fromEntries(files))
for (let i = 0; i < WORKTREES; i++) repository.addWorktree(`tree-${i}`)
repository.age()

const engine = createEngine({
  dataDir: path.join(root, 'data'),
  pcId: 'pc',
  deps: {
    zunDir: path.join(root, 'assistant'),
    userConfigDir: path.join(root, 'login'),
    agentJobs: NO_AGENT_JOBS,
    checks: [diskHygiene],
  },
})
export const close = () => engine.stop()
await engine.call('project.add', { dir })

/** The longest stall from the start of the check to its card. Every work tree passes all tests, which takes longest. */
const longestStall = async () => {
  // Listens before the check starts, since the card may come before `checks.runNow` resolves.
  const card = new Promise<string>((resolve) =>
    engine.onEvent((event) => event.type === 'approval.requested' && resolve(event.approval.summary)),
  )
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await engine.call('checks.runNow', { id: 'disk-hygiene' })
  const summary = await card
  delay.disable()
  // The card has to name all fifty work trees; a survey of fewer would give too good a result.
  if (!summary.includes(`${WORKTREES}개`)) throw new Error(summary)
  return delay.max / 1e6
}

export default {
  [`the longest stall in a survey of ${WORKTREES} work trees`]: { aim: 50, run: longestStall },
}
