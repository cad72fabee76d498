/*
 * Runs `syncNetworkTeam` against a scripted daemon and cloud, and checks what it returns and which
 * calls it makes. A row's `team` words are the daemon's successive answers, one for each question
 * about membership. Cloud calls, waits and the daemon's other operations append their names to one
 * list, so `steps` proves their order across all three.
 */
import { expect, test } from 'vitest'
import { syncNetworkTeam } from './network-team'

const TEAM: Record<string, () => unknown> = {
  in: () => ({ machines: [] }),
  out: () => Promise.reject(new Error('this PC is not in a team')),
  gone: () => Promise.reject(new Error('connection closed')),
}

test.for([
  { team: 'gone', kept: 'old', steps: '', result: { said: 'daemon did not answer', kept: 'old' } },
  { team: 'out', kept: null, steps: 'network_links network_link_drop', result: { kept: '-' } },
  { team: 'out', kept: '-', steps: 'network_links', result: { kept: '-' } },
  { team: 'in', kept: 'old', steps: 'link network_link_put', result: { kept: 'ticket' } },
  { team: 'in', kept: 'ticket', steps: 'link', result: { kept: 'ticket' } },
  {
    team: 'out gone gone in',
    links: ['a'],
    kept: '-',
    steps: 'network_links auto_join wait wait wait link network_link_put',
    result: { joined: true, said: 'welcome', kept: 'ticket' },
  },
  {
    team: 'out gone gone gone gone',
    links: ['a'],
    kept: 'old',
    steps: 'network_links auto_join wait wait wait wait',
    result: { joined: true, kept: 'old' },
  },
])('a daemon that is $team with $kept kept: $steps', async ({ team, links = [], kept, steps, result }) => {
  const states = team.split(' ')
  const done: string[] = []
  // The 7 is no text and must be dropped: with no other link, the rows expect no `auto_join`.
  const answers: Record<string, unknown> = {
    network_links: [...links, 7],
    auto_join: { joined: true, said: 'welcome' },
    link: { ticket: 'ticket' },
  }
  const step = async (name: string) => {
    done.push(name)
    return answers[name]
  }
  const sync = await syncNetworkTeam({
    // Questions about the team are not recorded in `done`. Once the words run out, the answer is
    // undefined, which counts as membership, so a row must list a state for each question.
    ask: async (op) => (op === 'team' ? TEAM[states.shift() ?? '']?.() : step(op)),
    rpc: step,
    wait: () => step('wait'),
    endpoint: 'endpoint',
    proof: 'proof',
    kept,
  })
  expect(sync).toMatchObject({ joined: false, ...result })
  expect(done.join(' ')).toBe(steps)
})
