import path from 'node:path'
import { onTestFinished } from 'vitest'
import { createEngine } from '../src/assembly/create-engine'
import type { Engine } from '../src/assembly/engine'
import type { EngineWorld } from '../src/assembly/engine-world'
import { NO_AGENT_JOBS } from './no-agent-jobs'

/** An engine that keeps all its files in the folder and ends with the test. */
export const openEngine = (dataDir: string, deps: Partial<EngineWorld> = {}): Engine => {
  const engine = createEngine({
    dataDir,
    pcId: 'pc',
    deps: {
      home: path.join(dataDir, 'home'),
      zunDir: path.join(dataDir, 'assistant'),
      userConfigDir: path.join(dataDir, 'login'),
      // The daemon of whoever runs the tests is none of their business.
      network: { bin: path.join(dataDir, 'pelmoria-network'), home: path.join(dataDir, 'network') },
      agentJobs: NO_AGENT_JOBS,
      // The built-in ones would run or not by the time of day.
      checks: [],
      ...deps,
    },
  })
  onTestFinished(() => engine.stop())
  return engine
}
