import path from 'node:path'
import { onTestFinished } from 'vitest'
import { createEngine } from '../src/assembly/create-engine'
import type { Engine } from '../src/assembly/engine'
import type { EngineWorld } from '../src/assembly/engine-world'
import { NO_AGENT_JOBS } from './no-agent-jobs'

/** An engine that stores all files in this folder, and stops when the test ends. */
export const openEngine = (dataDir: string, deps: Partial<EngineWorld> = {}): Engine => {
  const engine = createEngine({
    dataDir,
    pcId: 'pc',
    deps: {
      home: path.join(dataDir, 'home'),
      zunDir: path.join(dataDir, 'assistant'),
      userConfigDir: path.join(dataDir, 'login'),
      // Never connect to the network daemon of the person who runs the tests.
      network: { bin: path.join(dataDir, 'pelmoria-network'), home: path.join(dataDir, 'network') },
      agentJobs: NO_AGENT_JOBS,
      // No built-in checks: whether they run would depend on the time of day.
      checks: [],
      ...deps,
    },
  })
  onTestFinished(() => engine.stop())
  return engine
}
