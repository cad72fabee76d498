/*
 * Checks an order for a remote agent against a table that gives each action its arguments and a
 * rule for each value. The action comes first, then the shape, the names and the values, and the
 * first failure throws an error that tells what was expected.
 */
import { type DispatchAction, type Fields, isDispatchAction, isRecord } from '@pelmoria/contract'

interface Rule {
  accepts(value: unknown): boolean
  expected: string
}

/** Whether the name is valid in an agent's allow list. */
export const isName = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9][\w.-]{0,63}$/.test(value)

/**
 * The section appears only in the message. The check covers the form of the name, not whether the
 * agent lists it.
 */
const nameFrom = (section: string): Rule => ({
  accepts: isName,
  expected: `a name from the agent’s allow.toml [${section}]`,
})

const upTo = (most: number): Rule => ({
  accepts: (value) => typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= most,
  expected: `a whole number 1–${most}`,
})

const EVENT_LOG: Rule = {
  accepts: (value) => value === 'System' || value === 'Application',
  expected: '"System" or "Application"',
}

/**
 * The record type makes the compiler demand a row for each action, even one without arguments.
 */
const ARGUMENTS: Record<DispatchAction, Record<string, Rule>> = {
  'system.summary': {},
  'network.check': { host: nameFrom('hosts') },
  'printers.list': {},
  'services.status': { name: nameFrom('services') },
  'processes.top': {},
  'events.recent': { log: EVENT_LOG, count: upTo(50) },
  'updates.pending': {},
  'app.logs': { app: nameFrom('apps'), lines: upTo(200) },
}

const refused = (reason: string) => new Error(`refused: ${reason}`)

/** Throws unless the arguments are exactly those of the action. */
export const checkOrder = (action: unknown, args: unknown = {}): { action: DispatchAction; args: Fields } => {
  if (!isDispatchAction(action)) throw refused(`unknown action ${String(action)}`)
  if (!isRecord(args)) throw refused('arguments must be an object')
  const rules = ARGUMENTS[action]
  const names = Object.keys(rules)
  // Equal counts and the presence of every expected name together rule out extra ones. For
  // app.logs, { app, count } has two keys but lacks lines, so it is refused.
  if (Object.keys(args).length !== names.length || !names.every((name) => Object.hasOwn(args, name))) {
    throw refused(`${action} takes ${names.length > 0 ? `{ ${names.join(', ')} }` : 'no arguments'}`)
  }
  for (const [name, { accepts, expected }] of Object.entries(rules)) {
    if (!accepts(args[name])) throw refused(`${name}: ${expected}`)
  }
  return { action, args: Object.fromEntries(names.map((name) => [name, args[name]])) }
}
