// Parses the answers of the dispatch central. Entries that lack a required field are dropped.
import {
  type DispatchAgent,
  type DispatchOrder,
  type DispatchView,
  type Fields,
  fields,
  finite,
  isRecord,
  ORDER_STATES,
  type PendingAgent,
  records,
  text,
  texts,
} from '@pelmoria/contract'
import { isName } from './check-order'
import { UNNAMED_AGENT } from './texts'

/** An order whose deadline has passed. */
export interface DispatchAlert extends DispatchOrder {
  /**
   * Falls back to a fixed text if the answer gives no name.
   */
  agentName: string
  /**
   * False for a revoked agent, and also when the answer does not tell the state.
   */
  agentActive: boolean
}

/**
 * Reads what agents, pending agents and the central have in common. An empty id or fingerprint
 * counts as missing and rejects the record, while name, system and version have fallbacks.
 */
const identityOf = (wire: Fields) => {
  const id = text(wire.id)
  const fingerprint = text(wire.fingerprint)
  if (!id || !fingerprint) return null
  const name = text(wire.name) ?? UNNAMED_AGENT
  return { id, fingerprint, name, os: text(wire.os) ?? '', version: text(wire.version) ?? '' }
}

/**
 * Filters before it cuts: 70 names with 10 invalid ones leave 60, and 70 valid ones leave 64.
 * Orders check names with the same `isName`, so a name kept here has a form that they accept.
 */
const namesOf = (list: unknown): string[] => texts(list).filter(isName).slice(0, 64)

/**
 * Drops an agent whose state is neither active nor revoked. A revoked agent counts as offline even
 * if the record says that it is online.
 */
const agentOf = (wire: Fields): DispatchAgent | null => {
  const { state } = wire
  const identity = identityOf(wire)
  const pairedAt = finite(wire.paired_at)
  if (!identity || pairedAt === undefined || (state !== 'active' && state !== 'revoked')) return null
  const status = fields(wire.status)
  const { hosts, services, apps } = fields(status.choices)
  return {
    ...identity,
    state,
    online: wire.online === true && state === 'active',
    pairedAt,
    revokedAt: finite(wire.revoked_at) ?? null,
    lastSeen: finite(wire.last_seen) ?? null,
    off: status.off === true,
    actions: texts(status.actions),
    choices: { hosts: namesOf(hosts), services: namesOf(services), apps: namesOf(apps) },
    allowError: text(status.allow_error) ?? null,
  }
}

/**
 * Both times are compared with undefined, not tested for truthiness, so that a time of 0 remains
 * valid.
 */
const pendingOf = (wire: Fields): PendingAgent | null => {
  const identity = identityOf(wire)
  const at = finite(wire.at)
  const expiresAt = finite(wire.expires_at)
  return identity && at !== undefined && expiresAt !== undefined ? { ...identity, at, expiresAt } : null
}

/**
 * An unknown state drops the order. Without an update time or a deadline the creation time stands
 * in, so an order created at 100 with neither gets 100 for both. A missing attempt counts as the
 * first.
 */
export const orderOf = (wire: Fields): DispatchOrder | null => {
  const [id, agent, action] = [wire.id, wire.agent, wire.action].map(text)
  const state = ORDER_STATES.find((known) => known === wire.state)
  const created = finite(wire.created)
  if (!id || !agent || !action || !state || created === undefined) return null
  return {
    id,
    agent,
    action,
    state,
    created,
    updated: finite(wire.updated) ?? created,
    deadline: finite(wire.deadline) ?? created,
    result: wire.result ?? null,
    error: text(wire.error) ?? null,
    note: text(wire.note) ?? null,
    args: fields(wire.args),
    attempt: finite(wire.attempt) ?? 1,
    retryOf: text(wire.retry_of) ?? null,
  }
}

/**
 * One bad entry costs only itself, since a reader returns null for it and the rest of the list
 * stays.
 */
const listOf = <Entry>(list: unknown, read: (wire: Fields) => Entry | null): Entry[] =>
  records(list)
    .map(read)
    .filter((entry) => entry !== null)

/**
 * Throws if the answer as a whole is no record, so that a failure does not pass for an empty list.
 * A central without an id or fingerprint becomes null instead.
 */
export const toDispatchView = (answer: unknown): DispatchView => {
  if (!isRecord(answer)) throw new Error('pelmoria-network: no dispatch list')
  const central = identityOf(fields(answer.central))
  return {
    central: central && { id: central.id, fingerprint: central.fingerprint },
    agents: listOf(answer.agents, agentOf),
    pending: listOf(answer.pending, pendingOf),
    orders: listOf(answer.orders, orderOf),
  }
}

/**
 * An empty array means that there are no alerts, while an answer without the array throws.
 */
export const alertsOf = (answer: unknown): DispatchAlert[] => {
  const { alerts } = fields(answer)
  if (!Array.isArray(alerts)) throw new Error('pelmoria-network: no alerts in the answer')
  return listOf(alerts, (wire) => {
    const order = orderOf(wire)
    const agentName = text(wire.agent_name) ?? UNNAMED_AGENT
    return order && { ...order, agentName, agentActive: wire.agent_state === 'active' }
  })
}
