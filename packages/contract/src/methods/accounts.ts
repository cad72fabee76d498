import type { AccountView } from '../agents/account'

/** The person's further logins of the Claude program. */
export interface AccountMethods {
  /** `auto`: conversations change their login by themselves when it reaches a limit. */
  'accounts.list': (p: object) => { accounts: AccountView[]; auto: boolean }
  'accounts.add': (p: object) => { account: AccountView }
  'accounts.remove': (p: { id: string }) => { ok: true }
  'accounts.setAuto': (p: { auto: boolean }) => { ok: true }
}
