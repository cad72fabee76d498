import { fields, records, text } from '@pelmoria/contract'

/** The fields of pull requests and workflow runs that are used below. */
export const PR_FIELDS = 'number,isDraft,author,reviewRequests,statusCheckRollup,headRefOid'
export const RUN_FIELDS = 'databaseId,conclusion,status,headBranch,event'

const isId = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0

/**
 * Signals for the open pull requests, except drafts, that the person wrote or is asked to review: "pr#7 hold", and also
 * "pr#7 ci-fail@COMMIT" if a check has failed.
 */
export const prSignals = (pullRequests: unknown, login: string | null): string[] => {
  if (login === null) return []
  const isPerson = (user: unknown) => fields(user).login === login
  return records(pullRequests).flatMap((pr) => {
    const { number, isDraft, author, reviewRequests, headRefOid, statusCheckRollup } = pr
    if (!isId(number) || isDraft !== false) return []
    if (!isPerson(author) && !records(reviewRequests).some(isPerson)) return []
    const commit = /^[0-9a-f]{7,40}$/.test(text(headRefOid) ?? '') ? String(headRefOid).slice(0, 7) : null
    const failing = commit !== null && failed(statusCheckRollup)
    return [`pr#${number} hold`, ...(failing ? [`pr#${number} ci-fail@${commit}`] : [])]
  })
}

/** Whether a check has failed. */
const failed = (checks: unknown): boolean =>
  records(checks).some(({ __typename, conclusion, state }) =>
    __typename === 'CheckRun'
      ? ['FAILURE', 'TIMED_OUT', 'STARTUP_FAILURE'].includes(String(conclusion))
      : __typename === 'StatusContext' && ['FAILURE', 'ERROR'].includes(String(state)),
  )

/** The name of the default branch; null when it is not safe as part of a command. */
export const defaultBranch = (repo: unknown): string | null => {
  const name = text(fields(fields(repo).defaultBranchRef).name) ?? ''
  return /^[\w./-]{1,100}$/.test(name) && !name.includes('..') ? name : null
}

/** Names the newest workflow run of the branch if it has failed. */
export const runSignal = (runs: unknown, branch: string): string[] => {
  const { databaseId, status, conclusion } = records(runs)[0] ?? {}
  const failures = ['failure', 'timed_out', 'startup_failure']
  if (!isId(databaseId) || status !== 'completed' || !failures.includes(String(conclusion))) return []
  return [`${branch} ci-fail run#${databaseId}`]
}
