import type { RunUse, SecretUser, SecretValue } from '@pelmoria/contract'

/** What the person is asked about a vault call, or why the call cannot be made. */
export type VaultCard<More = object> = ({ summary: string } & More) | { refuse: string }

/** One field of a login on one site. */
export interface FillOffer {
  name: string
  field: string
  origin: string
}

export interface FillDecision extends FillOffer {
  how: SecretUser['how']
  grantId?: string
}

/** One exact run, and the items whose values it gets. */
export interface RunOffer {
  names: string[]
  use: RunUse
}

/** A grant's id, and the name of the item that holds it. */
interface ItemGrant {
  name: string
  id: string
}

/** Where a run starts, as it was found, with what the links in either path lead to. */
export interface RunPlace {
  program: string
  realProgram: string
  folder: string
  realFolder: string
}

export type RunDecision =
  { how: 'card'; place: RunPlace } | { how: 'grant'; use: RunUse; grants: ItemGrant[] }

export interface NewPasswordDecision {
  origin: string
  username: string
  name: string
}

/** What the permission check needs of the secret vault. No member gives a value. */
export interface VaultHooks {
  /** Reaches the keychain; until then nobody knows whether the vault opens. */
  ready(): Promise<void>
  /** Null when `leak` answers at once. Else, as after a large file was stored, the time until it does. */
  reading(): Promise<void> | null
  /** Names a stored value that occurs in the text. */
  leak(text: string): Pick<SecretValue, 'name' | 'field'> | null

  runCard(input: unknown, cwd: string): VaultCard<{ place: RunPlace }>
  fillCard(input: unknown, origin: string | null): VaultCard
  newPasswordCard(input: unknown, origin: string | null): VaultCard<NewPasswordDecision>
  requestCard(input: unknown): VaultCard

  /** The run that a grant could cover, or why none can. */
  runUse(input: unknown, cwd: string): Promise<RunOffer | { why: string }>
  /** Null unless every named item has a grant for exactly this run. */
  runGrants(names: string[], use: RunUse): ItemGrant[] | null
  fillGrant(name: string, origin: string, field: string): { id: string } | null

  /** These leave a decision for the conversation's tool, which takes it once. */
  allowRun(key: string, input: unknown, decision: RunDecision): void
  allowFill(key: string, decision: FillDecision): void
  allowNewPassword(key: string, decision: NewPasswordDecision): void

  offerRun(approvalId: string, offer: RunOffer): void
  offerFill(approvalId: string, offer: FillOffer): void
  /** The card is being decided; with `accepted` its offer becomes a grant. */
  settleOffer(approvalId: string, accepted: boolean): void
}
