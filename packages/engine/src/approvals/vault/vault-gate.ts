import type { Approval, SecretValue } from '@pelmoria/contract'
import type { ToolDecision } from '../../agents'
import type { CheckedConversation } from '../check/checked-conversation'
import type { TurnOrigin } from '../turn-origin'

export interface VaultCall {
  tool: string
  input: unknown
  signal?: AbortSignal
  /** It comes from one of the app's own tool servers: nothing but a card of its own covers it. */
  helper?: true
  /** Whom it acts for, with all background work counted in. */
  caller: TurnOrigin
  /** The person's own message is being worked on, and nothing else is. */
  ownTurn: boolean
  /** Origin of the page that the agent works on. */
  front: string | null
  conversation: Pick<CheckedConversation, 'key' | 'kind' | 'cwd' | 'log'>
  /** Puts a card to the person and waits until it is settled. */
  ask(summary: string, options?: CardOptions): Promise<Pick<Approval, 'status'>>
}

export interface CardOptions {
  noEdit?: true
  /** Without the choice to allow such commands always. */
  noRule?: boolean
  /** The standing grant that the card offers, in words. */
  grantOffer?: string
  /** What the call would act on now, where the card does not tell all of it. A late yes holds for nothing else. */
  target?: string
  /** Runs before anybody hears of the card. */
  created?(approvalId: string): void
}

/** The secret vault as the permission check sees it. No member gives a value. */
export interface VaultGate {
  /** Decides about a call for which `isVaultGated` holds. */
  decide(call: VaultCall): Promise<ToolDecision>
  /** Null when `leak` answers at once. Else, as after a large file was stored, the time until it does. */
  reading(): Promise<void> | null
  /** Names a stored value that occurs in the text. */
  leak(text: string): Pick<SecretValue, 'name' | 'field'> | null
  /** The card is being decided; with `accepted` its offer becomes a grant. */
  settleOffer(approvalId: string, accepted: boolean): void
}
