/*
 * Answers the `vault.*` methods by calling the store and then reporting what changed. Each handler
 * first awaits `store.ready()`, because the store calls after it are synchronous and cannot wait
 * for the keychain. If a store call throws, the callback after it is skipped, so a change is
 * announced only once it is done.
 */
import { fields, records, type SecretInput, text, texts, type VaultStoreMethods } from '@pelmoria/contract'
import type { Handlers, Log } from '../core'
import type { VaultStore } from './vault-store'

interface VaultMethodDeps {
  store: VaultStore
  log: Log
  copy?(value: string): Promise<boolean>
  /** Called after the vault was listed and found open. */
  opened(): void
  valuesChanged(): void
  grantsChanged(): void
  changed(): void
}

export const vaultMethods = (deps: VaultMethodDeps): Handlers<VaultStoreMethods> => {
  const { store, log, copy } = deps
  return {
    'vault.list': async () => {
      await store.ready()
      const listing = store.list()
      // Returns before `takeRollback`, which clears the notice, so a vault that is not open does
      // not use it up.
      if (listing.state !== 'ok') return listing
      deps.opened()
      return store.takeRollback() ? { ...listing, rolledBack: true } : listing
    },
    'vault.put': async ({ secret }) => {
      await store.ready()
      const view = store.put(readSecretInput(secret))
      deps.valuesChanged()
      return { secret: view }
    },
    'vault.remove': async ({ id }) => {
      await store.ready()
      const ok = store.remove(id)
      if (ok) deps.valuesChanged()
      return { ok }
    },
    'vault.askAgain': async ({ origin }) => {
      await store.ready()
      const ok = store.askAgain(origin)
      if (ok) deps.changed()
      return { ok }
    },
    'vault.revokeGrant': async ({ id, grant }) => {
      await store.ready()
      const ok = store.revokeGrant(id, grant)
      if (ok) deps.grantsChanged()
      return { ok }
    },
    'vault.copy': async ({ id, field }) => {
      await store.ready()
      const found = store.value(id, field)
      // Without a `copy` function, or when it resolves to false, the answer is `ok: false` and
      // nothing is logged.
      if (!found || !(await copy?.(found.value))) return { ok: false }
      log('secret.copied', null, { name: found.name, field })
      return { ok: true }
    },
  }
}

/**
 * Shapes unchecked input without rejecting it: a missing name becomes an empty one for the store
 * to refuse, and any kind other than `login` becomes `token`. A missing value is not turned into
 * an empty string, because a field without a value keeps the stored one.
 */
const readSecretInput = (given: unknown): SecretInput => {
  const input = fields(given)
  return {
    id: text(input.id),
    name: text(input.name) ?? '',
    kind: input.kind === 'login' ? 'login' : 'token',
    note: text(input.note),
    origins: texts(input.origins),
    fields: records(input.fields).map((field) => ({
      name: text(field.name) ?? '',
      type: field.type === 'text' ? 'text' : 'file',
      value: text(field.value),
      was: text(field.was),
    })),
  }
}
