/*
 * Checks which pull requests and workflow runs lead to a signal, the exact text of each key, and
 * which outside values are kept out of it.
 */
import { expect, test } from 'vitest'
import { defaultBranch, prSignals, runSignal } from './pm-signals'

const pr = (fields: object) => ({ number: 7, isDraft: false, author: { login: 'kim' }, ...fields })
/**
 * One failed entry is enough, although the other check passed. The commit is cut to seven
 * characters, so `abcdef0123` gives `ci-fail@abcdef0`.
 */
const failing = {
  headRefOid: 'abcdef0123',
  statusCheckRollup: [
    { __typename: 'CheckRun', conclusion: 'SUCCESS' },
    { __typename: 'StatusContext', state: 'ERROR' },
  ],
}

test.for([
  ['ready', pr({}), ['pr#7 hold']],
  ['failing', pr(failing), ['pr#7 hold', 'pr#7 ci-fail@abcdef0']],
  ['a draft', pr({ ...failing, isDraft: true }), []],
  ['of somebody else', pr({ author: { login: 'lee' } }), []],
  ['to be reviewed', pr({ author: { login: 'lee' }, reviewRequests: [{ login: 'kim' }] }), ['pr#7 hold']],
  ['with a strange commit', pr({ ...failing, headRefOid: '$(rm)' }), ['pr#7 hold']],
] as const)('a pull request that is %s', ([, pullRequest, signals]) => {
  expect(prSignals([pullRequest], 'kim')).toEqual(signals)
  // Without a login nothing can be matched to the person, so even a failing pull request gives no
  // signal.
  expect(prSignals([pullRequest], null)).toEqual([])
})

test('only a finished failure of the newest run counts', () => {
  const run = (status: string, conclusion: string) =>
    runSignal([{ databaseId: 9, status, conclusion }], 'main')
  expect(run('completed', 'failure')).toEqual(['main ci-fail run#9'])
  // A run still in progress, a cancelled run and an empty list.
  expect([run('in_progress', ''), run('completed', 'cancelled'), runSignal([], 'main')]).toEqual([[], [], []])
})

test('a branch whose name could be a path or an option of its own is left out', () => {
  // `../x` has only permitted characters and is refused for its `..`; the space and the empty name
  // fail the pattern.
  const names = ['release/1.0', '../x', 'a b', ''].map((name) =>
    defaultBranch({ defaultBranchRef: { name } }),
  )
  expect(names).toEqual(['release/1.0', null, null, null])
})
