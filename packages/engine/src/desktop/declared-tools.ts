/*
 * Describes a desktop tool call for approval, with a line that names the command and its target,
 * and a setting that depends on whether it only reads.
 */
import { commandReads, textField, withDetail } from '../approvals'
import { cut } from '../core'
import type { OwnServer } from '../tool-servers'

const PREFIX = 'desktop_'

/** Declares all tools with "*", since the available commands depend on the program that runs them. */
export const DESKTOP_SERVER: OwnServer = {
  name: 'pelmoria-desktop',
  tools: {
    '*': (input, { tool }) => {
      // The slice drops eight characters whatever they are, so the next line checks the prefix
      // before a command may count as reading.
      const command = tool.slice(PREFIX.length)
      const reads = tool.startsWith(PREFIX) && commandReads(command, input)
      const target = ['app', 'ref_id', 'window_id', 'xy']
        .map((field) => textField(input, field))
        .find(Boolean)
      const what = `데스크톱${reads ? ' 보기' : ''} · ${command.replaceAll('_', ' ')}`
      return { line: withDetail(what, cut(target ?? '', 60)), unasked: reads ? 'always' : 'all' }
    },
  },
}
