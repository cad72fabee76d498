import { BROWSER_FILLS } from '../../approvals'
import { failureText, type Log } from '../../core'
import type { VaultDecisions } from '../gate/vault-decisions'
import { generatePassword } from '../generate-password'
import type { VaultStore } from '../vault-store'

/** A login's value that may be filled in on one site. */
export interface LoginFill {
  value: string
  origins: string[]
  /** The browser calls this when the value is in the page. */
  used(origin: string): void
}

/** A new login that the person has allowed. */
export interface NewPasswordFill {
  origin: string
  name: string
  /** Generates the password and stores the login. */
  save(): { ok: true; value: string } | { ok: false; why: string }
}

interface FillDeps {
  store: VaultStore
  decisions: VaultDecisions
  log: Log
  /** Called after a login was stored. */
  valuesChanged(): void
}

/**
 * Gives values to the browser's fill tools. Each call uses up one decision of the vault gate; without a decision it
 * returns null.
 */
export const browserFills = ({ store, decisions, log, valuesChanged }: FillDeps) => ({
  vaultLogin(sessionKey: string, name: string, field: string): LoginFill | null {
    const decision = decisions.takeFill(sessionKey, name, field)
    const login = decision && store.loginField(name, field)
    if (!decision || !login?.origins.includes(decision.origin)) return null
    const { how, grantId: grant } = decision
    return {
      value: login.value,
      origins: [decision.origin],
      used: (origin) => {
        store.markUsed([name], { sessionKey, title: '', how })
        if (grant) store.noteGrantUse(name, grant)
        const fields = [`${name}.${field}`]
        log('secret.used', sessionKey, {
          names: [name],
          fields,
          how,
          grant,
          tool: 'browser_fill_secret',
          origin,
        })
      },
    }
  },

  vaultNewPassword(sessionKey: string, username: string, name?: string): NewPasswordFill | null {
    const login = decisions.takeNewPassword(sessionKey, username, name)
    if (!login) return null
    return {
      origin: login.origin,
      name: login.name,
      save: () => {
        const password = generatePassword()
        try {
          store.saveNewLogin({ ...login, password }, BROWSER_FILLS.newPassword)
        } catch (error) {
          return { ok: false, why: failureText(error) }
        }
        valuesChanged()
        return { ok: true, value: password }
      },
    }
  },
})
