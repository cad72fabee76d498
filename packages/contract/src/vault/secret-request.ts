import { fieldNameProblem, isValidSecretNote, secretNameProblem } from './secret-input'

/** An agent's request to the person to add a secret to the vault. */
export interface SecretRequest {
  name: string
  kind: 'token'
  fields: string[]
  /** Why the agent needs the secret. */
  note?: string
}

/** The fields that the browser has filled in for a request, and the site of each. */
export interface FilledFields {
  fields: string[]
  from: Record<string, string>
}

const REQUEST_KEYS = ['name', 'kind', 'fields', 'note']

const isField = (field: unknown): field is string => typeof field === 'string' && !fieldNameProblem(field)

/** Null for a value that breaks any of the rules. */
export const secretRequestOf = (value: unknown): SecretRequest | null => {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  if (!Object.keys(value).every((key) => REQUEST_KEYS.includes(key))) return null
  const { name, kind, fields, note }: Record<string, unknown> = { ...value }
  if (typeof name !== 'string' || secretNameProblem(name) || kind !== 'token') return null
  if (!Array.isArray(fields) || fields.length < 1 || fields.length > 8) return null
  if (!fields.every(isField) || new Set(fields).size < fields.length) return null
  if (note === undefined) return { name, kind, fields }
  return typeof note === 'string' && isValidSecretNote(note) ? { name, kind, fields, note } : null
}
