import { isVisibleText } from '../common/visible-text'

/** An agent's request that the person puts a new secret into the vault. */
export interface SecretRequest {
  name: string
  kind: 'token'
  fields: string[]
  /** Why it is needed. */
  note?: string
}

/** What the browser has filled in for a request: the fields, and the site that each came from. */
export interface FilledFields {
  fields: string[]
  from: Record<string, string>
}

const KEYS = ['name', 'kind', 'fields', 'note']
const NAME = /^[a-z0-9][a-z0-9-]{0,39}$/
const FIELD = /^[A-Z][A-Z0-9_]{0,63}$/
/** Variables that would change how a program runs. */
const RESERVED_FIELD = /^(?:(?:PATH|NODE_OPTIONS|BASH_ENV|ENV|HOME)$|LD_|DYLD_|PYTHON|GIT_)/

const isField = (field: unknown): field is string =>
  typeof field === 'string' && FIELD.test(field) && !RESERVED_FIELD.test(field)

/** Null for anything that does not follow the rules to the letter. */
export const secretRequestOf = (value: unknown): SecretRequest | null => {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  if (!Object.keys(value).every((key) => KEYS.includes(key))) return null
  const { name, kind, fields, note }: Record<string, unknown> = { ...value }
  if (typeof name !== 'string' || !NAME.test(name) || kind !== 'token') return null
  if (!Array.isArray(fields) || fields.length < 1 || fields.length > 8) return null
  if (!fields.every(isField) || new Set(fields).size < fields.length) return null
  if (note === undefined) return { name, kind, fields }
  const readable = typeof note === 'string' && note !== '' && note.length <= 200 && isVisibleText(note)
  return readable ? { name, kind, fields, note } : null
}
