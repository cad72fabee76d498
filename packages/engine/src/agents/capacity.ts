import { availableParallelism, totalmem } from 'node:os'

const GIB = 2 ** 30
const MIB = 2 ** 20
/** The memory that the machine must have for each sub-agent. */
const AGENT_BYTES = 4 * GIB
/** Memory that one more agent child will probably need. */
const CHILD_BYTES = 800 * MIB
const MAX_CHILDREN = 24
const MAX_USED_SHARE = 0.8

export interface MemoryReading {
  available: number
  total: number
  /** Average load of all processors from 0 to 1; null while unknown. */
  cpu: number | null
}

/** A machine with room for the maximum number of agents. */
export const ROOMY: MemoryReading = { total: 2 ** 40, available: 2 ** 40, cpu: 0 }

/** The maximum number of sub-agents on this machine. */
export const agentCap = (totalMemory = totalmem(), cores = availableParallelism()): number =>
  Math.max(2, Math.min(16, Math.floor(totalMemory / AGENT_BYTES), Math.floor(cores / 2)))

/** The number of sub-agents that each agent child may run when there are `conversations` such children. */
export const agentShare = (conversations: number, cap = agentCap()): number =>
  Math.max(1, Math.floor(cap / Math.max(1, conversations)))

export const agentCapEnv = (n = agentCap()): Record<string, string> => ({
  CLAUDE_CODE_MAX_CONCURRENT_SUBAGENTS: String(n),
  CLAUDE_CODE_WORKFLOW_MAX_CONCURRENT_AGENTS: String(n),
})

/** The resource that is too scarce for another agent child, or null if it may start. */
export const noRoomForOneMore = (live: number, memory: MemoryReading): 'memory' | 'cpu' | null => {
  if (live < 2) return null
  if (live >= MAX_CHILDREN) return 'memory'
  if (memory.total - memory.available + CHILD_BYTES > MAX_USED_SHARE * memory.total) return 'memory'
  return memory.cpu !== null && memory.cpu > MAX_USED_SHARE ? 'cpu' : null
}
