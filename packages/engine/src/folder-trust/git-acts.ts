import path from 'node:path'
import { gitFolders } from '../core'
import type { Act } from './act-line'
import { textOf } from './text-of'
import { TRUST_COPY } from './texts'

/**
 * Finds git's "core.fsmonitor" setting if it is a command. Git runs this command whenever it looks for changes. Yes and
 * no are not commands: they turn git's own file monitor on and off.
 */
const MONITOR =
  /\bfsmonitor[ \t]*=(?![ \t]*"?(?:true|yes|on|false|no|off|\d+)?"?[ \t]*(?:[#;].*)?\r?$)(.+)/gim
/** Includes of other configuration files, which may also set a file monitor. */
const INCLUDED = /\[[ \t]*include(?:if)?\b[^[]*/gi

/** Commands that the repository's own git configuration may run. */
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
