import path from 'node:path'
import { gitFolders } from '../core'
import type { Act } from './act-line'
import { textOf } from './text-of'
import { TRUST_COPY } from './texts'

/** Anything but yes and no is a command, which runs whenever git looks for changes. Yes is git's own monitor. */
const MONITOR =
  /\bfsmonitor[ \t]*=(?![ \t]*"?(?:true|yes|on|false|no|off|\d+)?"?[ \t]*(?:[#;].*)?\r?$)(.+)/gim
/** Another file may name one as well. */
const INCLUDED = /\[[ \t]*include(?:if)?\b[^[]*/gi

/** The file monitor of a repository's own configuration. */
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
    return [] // Git finds no repository there either.
  }
}
