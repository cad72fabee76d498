import { ProviderRefusal } from '../agent'
import { findOnPath, programFile } from '../search-path'
import { claudeLocal, thisMachine, toolCommand } from '../tool-paths'
import { claudeTexts } from './texts'

/**
 * The path of this machine's Claude Code program. Throws an error text for the person if there is none. Paths in
 * `broken` are skipped: these programs could not be run.
 */
export const resolveClaudePath = (here = thisMachine(), broken: ReadonlySet<string> = new Set()): string => {
  const machine = { ...here, exists: (path: string) => !broken.has(path) && here.exists(path) }
  const onPath = findOnPath('claude', machine.env, machine.platform, machine.exists)
  if (onPath) return onPath
  const tool = toolCommand('claude', machine)
  const isFound = tool !== programFile('claude', machine.platform)
  if (isFound) return tool
  const local = claudeLocal(machine)
  if (local && machine.exists(local)) return local
  throw new ProviderRefusal(claudeTexts.notFound)
}
