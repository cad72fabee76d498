import { setTimeout as delay } from 'node:timers/promises'
import { fields, text, texts } from '@pelmoria/contract'
import { errorMessage } from '@pelmoria/relay'
import type { CloudRpc } from '../cloud/rest'
import type { AskDaemon } from './network-proof'

const NOT_IN_TEAM = /not in a team/
const RESTART_MS = 3000
const RESTART_TRIES = 4
const NO_TICKET = '-'

/** This PC's place in a team, as far as the daemon tells. */
type Membership = 'member' | 'none' | 'no answer'

interface TeamSync {
  joined: boolean
  said: string
  /**
   * The ticket with which the account's other PCs join this PC's team, as the cloud stores it: "-" for none, null if
   * unknown.
   */
  kept: string | null
}

interface TeamSyncOptions {
  ask: AskDaemon
  rpc: CloudRpc
  endpoint: string
  proof: string
  /** The cloud's ticket for this PC, as the previous sync returned it. */
  kept: string | null
  wait?(ms: number): Promise<unknown>
}

/** Joins the team of the account's other PCs, and stores in the cloud how they can join this PC's team. */
export const syncNetworkTeam = async (options: TeamSyncOptions): Promise<TeamSync> => {
  const {
    ask,
    rpc,
    endpoint,
    proof,
    kept: storedTicket,
    wait = (ms) => delay(ms, undefined, { ref: false }),
  } = options
  const askMembership = (): Promise<Membership> =>
    ask('team').then(
      () => 'member',
      (error: unknown) => (NOT_IN_TEAM.test(errorMessage(error)) ? 'none' : 'no answer'),
    )

  let membership = await askMembership()
  if (membership === 'no answer') return { joined: false, said: 'daemon did not answer', kept: storedTicket }

  const links = membership === 'member' ? [] : texts(await rpc('network_links', { endpoint }))
  const answer = links.length > 0 ? fields(await ask('auto_join', { links, proof })) : {}
  const join = { joined: answer.joined === true, said: text(answer.said) ?? '' }
  if (join.joined) {
    // The daemon restarts after it has joined a team.
    membership = 'no answer'
    for (let tries = 0; membership === 'no answer' && tries < RESTART_TRIES; tries++) {
      await wait(RESTART_MS)
      membership = await askMembership()
    }
    if (membership === 'no answer') return { ...join, kept: storedTicket }
  }

  if (membership === 'none') {
    if (storedTicket !== NO_TICKET) await rpc('network_link_drop', { endpoint })
    return { ...join, kept: NO_TICKET }
  }
  const ticket = text(fields(await ask('link', { new: false })).ticket)
  if (ticket && ticket !== storedTicket) await rpc('network_link_put', { endpoint, link: ticket })
  return { ...join, kept: ticket ?? storedTicket }
}
