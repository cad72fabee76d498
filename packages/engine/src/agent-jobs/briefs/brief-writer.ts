import { mkdirSync } from 'node:fs'
import { type AccountStore, limitUntil } from '../../accounts'
import type { Clock } from '../../core'
import { briefAccount, OWN_LOGIN } from './brief-account'
import type { BriefInput } from './brief-prompt'
import type { BriefAnswer, BriefRun } from './write-brief'

interface BriefWriterDeps {
  accounts: AccountStore
  /** Login folder of the person's own agent program. */
  ownAccountDir: string
  /** An empty working folder for the agent program. */
  folder: string
  clock: Clock
  run(brief: BriefRun): Promise<BriefAnswer>
}

/** Writes briefs on any usable login. A login that has reached its limit is skipped for a while. */
export const briefWriter = ({ accounts, ownAccountDir, folder, clock, run }: BriefWriterDeps) => {
  const skipUntil = new Map<string, number>()
  return async (input: BriefInput, { accountId }: { accountId: string | null }): Promise<BriefAnswer> => {
    const login = briefAccount({
      own: accountId,
      accounts: accounts.list(),
      auto: accounts.auto,
      skipUntil,
      now: clock.now(),
    })
    if (!login) return { ok: false, error: 'no usable account' }
    mkdirSync(folder, { recursive: true })
    const accountDir = login.id === null ? ownAccountDir : accounts.dirOf(login.id)
    const answer = await run({ input, cwd: folder, accountDir })
    if (!answer.ok && answer.limited) {
      skipUntil.set(login.id ?? OWN_LOGIN, limitUntil(answer.limited, clock.now()))
    }
    return answer
  }
}
