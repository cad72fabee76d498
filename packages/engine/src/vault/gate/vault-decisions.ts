import type { RunUse, SecretUser } from '@pelmoria/contract'
import type { RunPlace } from '../run/resolve-run'
import { runKey } from '../run/run-input'

/** One field of a login on one site. */
export interface FilledField {
  name: string
  field: string
  origin: string
}

interface FillDecision extends FilledField {
  how: SecretUser['how']
  grantId?: string
}

export type RunDecision =
  | { how: 'card'; place: RunPlace }
  /** Each grant with the name of its item. */
  | { how: 'grant'; use: RunUse; grants: { name: string; id: string }[] }

export interface NewPasswordDecision {
  origin: string
  username: string
  name: string
}

/** A queue of decisions for each conversation, oldest first. */
class Queues<Decision> {
  private readonly byConversation = new Map<string, Decision[]>()

  add(key: string, decision: Decision, replaces: (earlier: Decision) => boolean = () => false): void {
    const kept = (this.byConversation.get(key) ?? []).filter((earlier) => !replaces(earlier))
    this.byConversation.set(key, [...kept, decision])
  }

  /** Removes and returns the oldest decision that fits. */
  take(key: string, fits: (decision: Decision) => boolean): Decision | null {
    const decisions = this.byConversation.get(key) ?? []
    const index = decisions.findIndex(fits)
    return index < 0 ? null : (decisions.splice(index, 1)[0] ?? null)
  }
}

/**
 * Passes each decision of the vault gate to the tool that acts on it, once. If a browser tool fails before that, its
 * decision stays until one for the same login on another site replaces it.
 */
export class VaultDecisions {
  private readonly fillDecided = new Queues<FillDecision>()
  private readonly runDecided = new Queues<RunDecision & { input: string }>()
  private readonly newPasswordDecided = new Queues<NewPasswordDecision>()

  /** Replaces an earlier decision for the same field on another site. */
  allowFill(key: string, fill: FillDecision): void {
    this.fillDecided.add(
      key,
      fill,
      ({ name, field, origin }) => name === fill.name && field === fill.field && origin !== fill.origin,
    )
  }

  takeFill(key: string, name: string, field: string): FillDecision | null {
    return this.fillDecided.take(key, (fill) => fill.name === name && fill.field === field)
  }

  allowRun(key: string, input: unknown, run: RunDecision): void {
    this.runDecided.add(key, { ...run, input: runKey(input) })
  }

  /** Returns and removes the decision about the call whose input has this `runKey`. */
  takeRun(key: string, inputKey: string): RunDecision | null {
    return this.runDecided.take(key, (run) => run.input === inputKey)
  }

  /** Replaces an earlier decision for the same user name on another site. */
  allowNewPassword(key: string, login: NewPasswordDecision): void {
    this.newPasswordDecided.add(
      key,
      login,
      ({ username, origin }) => username === login.username && origin !== login.origin,
    )
  }

  takeNewPassword(key: string, username: string, name?: string): NewPasswordDecision | null {
    return this.newPasswordDecided.take(
      key,
      (login) => login.username === username && (name === undefined || login.name === name),
    )
  }
}
