/*
 * Reads and edits the items in the vault file and shapes what leaves it. Edits open the body,
 * change it in memory, save it, and only then update `witness` and the log, so a failed save
 * leaves both untouched. Chat grants sit in the body beside the items and refer to them by id, so
 * `put` and `remove` have to clear them separately. Views leave out secret values; the reading
 * methods return values and report a closed vault as null or as a message.
 */
import {
  LOGIN_TOTP,
  type SecretInput,
  type SecretValue,
  secretInputProblems,
  splitEnvEntry,
  type VaultField,
  type VaultFieldView,
  type VaultItem,
  type VaultItemView,
  type VaultListing,
} from '@pelmoria/contract'
import { buildItem } from './build-item'
import { chatValid, withoutItem } from './grant-rules'
import type { StoreParts } from './store-parts'
import { VAULT_STORE_COPY } from './texts'
import { totpCode } from './totp-code'
import type { ChatGrant, VaultBody } from './vault-body'

/** The tool that stored an item, and the site it is for. For the event log. */
interface Audit {
  tool: string
  origin?: string
}

/** Lists, stores and removes items, and reads their values. Reading a closed vault does not throw. */
export const itemOperations = ({ files, witness, clock, log }: StoreParts) => ({
  list(): VaultListing {
    const opened = files.open()
    if (opened.state !== 'ok') return { state: opened.state, secrets: [] }
    const { items, neverSave = [] } = opened.body
    const chatGrants = witness.validGrants(opened.body)
    return {
      state: 'ok',
      secrets: items.map((item) => viewOf(item, chatGrants)),
      ...(neverSave.length > 0 && { neverSave }),
    }
  },

  /** Adds an item, or changes the one with the input's id. Throws a message for the person. */
  put(input: SecretInput, audit?: Audit): VaultItemView {
    const [problem] = secretInputProblems(input, !input.id)
    if (problem) throw new Error(problem)
    const { body, save } = files.openForEdit()
    // An input without an id matches no item and so becomes a new one; an unknown id is an error
    // rather than an addition.
    const old = body.items.find(({ id }) => id === input.id)
    if (input.id && !old) throw new Error(VAULT_STORE_COPY.missing)
    if (old && old.kind !== input.kind) throw new Error(VAULT_STORE_COPY.kindFixed)
    // Names must be unique because runs, fills and grants look items up by name and take the first
    // match. The item being edited is skipped, so it may keep its own name.
    if (body.items.some((other) => other !== old && other.name === input.name)) {
      throw new Error(VAULT_STORE_COPY.duplicate(input.name))
    }

    const item = buildItem(input, old, clock.now())
    body.items = old ? body.items.map((one) => (one === old ? item : one)) : [...body.items, item]
    // Checked against the rebuilt item: an edit that removes the granted token field ends the chat
    // grant. This comes before the view is made, so the view no longer lists it.
    const invalidGrants = removeChatGrants(body, (grant) => grant.item === item.id && !chatValid(grant, item))
    const view = viewOf(item, witness.validGrants(body))
    // Save before telling `witness`. If saving throws, the file still holds these grants and
    // `witness` must still know them.
    save()
    witness.remove(invalidGrants)

    log(old ? 'secret.changed' : 'secret.added', { ...summaryOf(item), ...audit })
    // Compares by identity, so a grant counts as kept only if the new item holds the very same
    // object.
    const dropped = old?.grants.filter((grant) => !item.grants.includes(grant)) ?? []
    for (const { id } of [...dropped, ...invalidGrants]) {
      log('secret.grant-revoked', { name: item.name, grant: id, why: 'renamed' })
    }
    return view
  },

  remove(id: string): boolean {
    const { body, save } = files.openForEdit()
    const item = body.items.find((one) => one.id === id)
    if (!item) return false
    body.items = body.items.filter((one) => one !== item)
    const chatGrants = removeChatGrants(body, (grant) => grant.item === id)
    save()
    witness.remove(chatGrants)
    log('secret.removed', summaryOf(item))
    return true
  },

  /** A text for the person to copy. Files and authenticator keys are never returned. */
  value(id: string, field: string): { name: string; value: string } | null {
    const item = files.read()?.items.find((one) => one.id === id)
    const found = field === LOGIN_TOTP ? undefined : textField(item, field)
    return item && found ? { name: item.name, value: found.value } : null
  },

  /** The values of a run's "name.FIELD" entries in the same order, or the reason why one is not available. */
  fieldsFor(env: readonly string[]): SecretValue[] | string {
    const body = files.read()
    if (!body) return VAULT_STORE_COPY.closed
    const values: SecretValue[] = []
    for (const entry of env) {
      const { name, field } = splitEnvEntry(entry)
      const found = body.items.find((item) => item.name === name)?.fields.find((one) => one.name === field)
      // One missing entry fails the whole list, so a run does not start with part of its values.
      // Callers tell the two results apart by type: a string is the reason.
      if (!found) return VAULT_STORE_COPY.noField(entry)
      values.push(files.largeFiles.valueOf(name, found))
    }
    return values
  },

  /** The value that the browser fills in; for "totp" the current code. */
  loginField(name: string, field: string): { value: string; origins: string[] } | null {
    const login = files.read()?.items.find((item) => item.kind === 'login' && item.name === name)
    const found = textField(login, field)
    if (!found) return null
    const origins = login?.origins ?? []
    // The sites are those stored now, not those at the time of a decision, so the caller can
    // notice that a login has lost a site.
    if (field !== LOGIN_TOTP) return { value: found.value, origins }
    // The stored value is the authenticator key, so it is turned into a code here. Without its
    // `otp` settings no code can be made, and the result is null rather than the key.
    return found.otp ? { value: totpCode({ secret: found.value, ...found.otp }, clock.now()), origins } : null
  },

  /** All secret values, for the scanner. Null while the vault is closed. */
  secretValues(): SecretValue[] | null {
    const values = files
      .read()
      ?.items.flatMap(({ name, fields }) =>
        fields.filter(({ secret }) => secret).map((field) => files.largeFiles.valueOf(name, field)),
      )
    // An open vault without secrets gives an empty list; null is kept for a closed one, so the two
    // can be told apart.
    return values ?? null
  },
})

export const textField = (item: VaultItem | undefined, field: string): VaultField | undefined =>
  item?.fields.find(({ name, type }) => name === field && type === 'text')

/**
 * Takes the matching grants out of the body and returns them, so that the caller can pass them to
 * `witness` after saving. A body without chat grants stays without the property.
 */
const removeChatGrants = (body: VaultBody, shouldRemove: (grant: ChatGrant) => boolean): ChatGrant[] => {
  const taken = body.chatGrants?.filter(shouldRemove) ?? []
  body.chatGrants &&= body.chatGrants.filter((grant) => !taken.includes(grant))
  return taken
}

const summaryOf = ({ name, kind, fields }: VaultItem) => ({
  name,
  kind,
  fields: fields.map(({ name }) => name),
})

/**
 * Chat grants are shown among the item's own grants, without their item id. The caller passes
 * those that `witness` accepts; this narrows them to the ones valid for this item.
 */
const viewOf = (item: VaultItem, chatGrants: readonly ChatGrant[]): VaultItemView => ({
  ...item,
  fields: item.fields.map(fieldView),
  grants: [...item.grants, ...chatGrants.filter((grant) => chatValid(grant, item)).map(withoutItem)],
})

/**
 * Gives the size instead of the value, and the text only for fields that are not secret. A file is
 * held as base64, so its decoded bytes are counted: "aGVsbG8=" has 8 characters but a size of 5. A
 * value kept apart brings its own size.
 */
const fieldView = ({ name, type, secret, value, apart }: VaultField): VaultFieldView => ({
  name,
  type,
  secret,
  size: apart?.size ?? (type === 'file' ? Buffer.byteLength(value, 'base64') : value.length),
  ...(type === 'text' && !secret && { text: value }),
})
