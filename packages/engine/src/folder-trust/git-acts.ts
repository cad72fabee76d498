import path from 'node:path'
import { gitFolders } from '../core'
import type { Act } from './act-line'
import { textOf } from './text-of'
import { TRUST_COPY } from './texts'

/**
 * A value other than yes and no is a command, which runs whenever git looks for changes. Yes means git's own file
 * monitor.
 */
const MONITOR =
  /\bfsmonitor[ \t]*=(?![ \t]*"?(?:true|yes|on|false|no|off|\d+)?"?[ \t]*(?:[#;].*)?\r?$)(.+)/gim
/** An included file may also set a monitor. */
const INCLUDED = /\[[ \t]*include(?:if)?\b[^[]*/gi

/** The file monitor in a repository's own configuration. */
export const gitActs = async (checkout: string): Promise<Act[]> => {
  try {
    const { own, shared } = gitFolders(checkout)
    const texts = await Promise.all(
      [path.join(shared, 'config'), path.join(own, 'config.worktree')].map(textOf),
    )
    return texts.flatMap((text) => [
      ...[...text.matchAll(MONITOR)].map(
        ([, command]): Act => [TRUST_COPY.hook('git core.fsmonitor'), command],
      ),
      ...(text.match(INCLUDED) ?? []).map((section): Act => [TRUST_COPY.hook('git include'), section]),
    ])
  } catch {
    return [] // git does not find a repository there either
  }
}
