import {
  isLoginOrigin,
  type SecretInput,
  secretNameProblem,
  suggestName,
  VAULT_COPY,
  type VaultItem,
  type VaultItemView,
} from '@pelmoria/contract'
import { type itemOperations, textField } from './item-operations'
import type { StoreParts } from './store-parts'
import { VAULT_STORE_COPY } from './texts'
import type { VaultBody } from './vault-body'

const CLOSED_RETRY_MS = 30_000

interface NewLogin {
  origin: string
  username: string
  password: string
  name: string
}

/** A sign-in typed by the person in the application's browser. */
export interface Capture extends NewLogin {
  /** The stored login whose password is replaced. */
  id?: string
}

export type CaptureOffer = { kind: 'update'; id: string; name: string } | { kind: 'new'; name: string }

const loginsFor = ({ items }: VaultBody, origin: string, username: string): VaultItem[] =>
  items.filter((item) => item.origins?.includes(origin) && textField(item, 'username')?.value === username)

const namesIn = ({ items }: VaultBody) => new Set(items.map(({ name }) => name))

const inputOf = ({ name, origin, username, password }: NewLogin): SecretInput => ({
  name,
  kind: 'login',
  origins: [origin],
  fields: [
    { name: 'username', type: 'text', value: username },
    { name: 'password', type: 'text', value: password },
  ],
})

/** Logins from the browser: typed by the person, or created when an agent signs up for a service. */
export const loginOperations = (
  { files, clock, log }: StoreParts,
  { put }: Pick<ReturnType<typeof itemOperations>, 'put'>,
) => {
  let captureCache: { stamp: string; at: number; ok: boolean; never: Set<string> } | undefined

  /**
   * Unlocks the keychain while the person reads the offer to save the login, or the approval card. The save itself is
   * synchronous and cannot wait.
   */
  const unlockKeychain = () => void files.ready()

  const newLoginName = (
    origin: string,
    username: string,
    name?: string,
  ): { name: string } | { why: string } => {
    if (!isLoginOrigin(origin)) return { why: VAULT_COPY.origin(origin) }
    unlockKeychain()
    const body = files.read()
    if (!body) return { why: VAULT_STORE_COPY.closed }
    const [storedLogin] = loginsFor(body, origin, username)
    if (storedLogin) return { why: VAULT_STORE_COPY.loginKept(storedLogin.name) }
    if (name === undefined) return { name: suggestName(origin, namesIn(body)) }
    const why = secretNameProblem(name) ?? (namesIn(body).has(name) && VAULT_STORE_COPY.duplicate(name))
    return why ? { why } : { name }
  }

  return {
    /**
     * Whether the browser should watch sign-ins on this site. Called at every page load, so the result is cached until
     * the vault's files change.
     */
    captureWanted(origin: string): boolean {
      if (!isLoginOrigin(origin)) return false
      const stamp = files.stamp()
      const at = clock.now()
      if (captureCache?.stamp !== stamp || (!captureCache.ok && at - captureCache.at > CLOSED_RETRY_MS)) {
        const body = files.read()
        captureCache = { stamp, at, ok: !!body, never: new Set(body?.neverSave) }
      }
      return captureCache.ok && !captureCache.never.has(origin)
    },

    /** Returns null if there is nothing to save. */
    captureCheck(origin: string, username: string, password: string): CaptureOffer | null {
      const body = isLoginOrigin(origin) && username && password ? files.read() : undefined
      if (!body || body.neverSave?.includes(origin)) return null
      const logins = loginsFor(body, origin, username)
      if (logins.some((login) => textField(login, 'password')?.value === password)) return null
      unlockKeychain()
      const [storedLogin] = logins
      return storedLogin
        ? { kind: 'update', id: storedLogin.id, name: storedLogin.name }
        : { kind: 'new', name: suggestName(origin, namesIn(body)) }
    },

    saveCaptured(capture: Capture): VaultItemView {
      const { id, origin, username, password } = capture
      if (!isLoginOrigin(origin)) throw new Error(VAULT_COPY.origin(origin))
      if (!id) return put(inputOf(capture))
      const body = files.read()
      if (!body) throw new Error(VAULT_STORE_COPY.closed)
      const storedLogin = loginsFor(body, origin, username).find((login) => login.id === id)
      if (!storedLogin) throw new Error(VAULT_STORE_COPY.missing)
      // A field without a value keeps the stored one.
      const fields = storedLogin.fields.map(({ name, type }) => ({
        name,
        type,
        ...(name === 'password' && { value: password }),
      }))
      return put({
        id,
        name: storedLogin.name,
        kind: 'login',
        note: storedLogin.note,
        origins: storedLogin.origins,
        fields,
      })
    },

    /** Returns whether the site is now on the never-save list. */
    neverSave(origin: string): boolean {
      if (!isLoginOrigin(origin)) return false
      const { body, save } = files.openForEdit()
      if (body.neverSave?.includes(origin)) return true
      body.neverSave = [...(body.neverSave ?? []), origin].sort()
      save()
      log('secret.never-save', { origin })
      return true
    },

    /** Removes the site from the never-save list. Returns whether the list contained it. */
    askAgain(origin: string): boolean {
      const { body, save } = files.openForEdit()
      if (!body.neverSave?.includes(origin)) return false
      body.neverSave = body.neverSave.filter((one) => one !== origin)
      save()
      log('secret.ask-again', { origin })
      return true
    },

    /** Returns the given name or a suggested one, or the reason why this login cannot be stored. */
    newLoginName,

    saveNewLogin(login: NewLogin, tool: string): VaultItemView {
      const named = newLoginName(login.origin, login.username, login.name)
      if ('why' in named) throw new Error(named.why)
      return put(inputOf(login), { tool, origin: login.origin })
    },
  }
}
