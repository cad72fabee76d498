import type { Approval, SecretValue } from '@pelmoria/contract'
import type { ToolDecision } from '../../agents'
import type { CheckedConversation } from '../check/checked-conversation'
import type { TurnOrigin } from '../turn-origin'

export interface VaultCall {
  tool: string
  input: unknown
  signal?: AbortSignal
  /** The call comes from one of our own tool servers, not from the agent program. Earlier consent never covers it. */
  helper?: true
  /** The strictest origin of the call itself and of all running background work. */
  caller: TurnOrigin
  /** Whether the agent works on the person's own message and on nothing else. */
  ownTurn: boolean
  /** The origin of the page on which the agent works. */
  pageOrigin: string | null
  conversation: Pick<CheckedConversation, 'key' | 'kind' | 'cwd' | 'log'>
  /** Shows a card to the person and waits for the decision. */
  ask(summary: string, options?: CardOptions): Promise<Pick<Approval, 'status'>>
}

export interface CardOptions {
  noEdit?: true
  /** The card does not offer "always allow". */
  noRule?: boolean
  /** The text of the standing grant that the card offers. */
  grantOffer?: string
  /**
   * What the call would act on, if the card does not show all of it. A late consent holds only while this is the same.
   */
  target?: string
  /** Called before the card is announced to anyone. */
  created?(approvalId: string): void
}

/** The secret vault as the permission check uses it. No member returns a secret. */
export interface VaultGate {
  /** Decides about the tools for which `isVaultGated` is true. */
  decide(call: VaultCall): Promise<ToolDecision>
  /** Resolves when `leak` can search all stored secrets. Null if it already can. */
  preparing(): Promise<void> | null
  /** The first stored secret that occurs in the text. */
  leak(text: string): Pick<SecretValue, 'name' | 'field'> | null
  /** Called when the card is decided. If `accepted`, the grant that it offered is stored. */
  closeOffer(approvalId: string, accepted: boolean): void
}
