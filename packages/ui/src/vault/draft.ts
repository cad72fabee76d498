import {
  LOGIN_FIELDS,
  LOGIN_TOTP,
  type SecretFieldInput,
  type SecretInput,
  type SecretKind,
  type VaultItemView,
} from '@pelmoria/contract'
import { originOf } from './import/plan-import'

export interface DraftField extends SecretFieldInput {
  /** Identifies the row in React, since the field's name can change. */
  key: number
}

/** The content of the form. */
export interface Draft {
  id?: string
  kind: SecretKind
  name: string
  note: string
  /** One origin per line. */
  origins: string
  fields: DraftField[]
}

export const KNOWN_LOGINS = [
  { label: 'Partner Center', name: 'partner-center', origins: ['https://login.microsoftonline.com'] },
]

let keys = 0

export const blankField = (name = ''): DraftField => ({ key: keys++, name, type: 'text' })

export const blankDraft = (kind: SecretKind): Draft => ({
  kind,
  name: '',
  note: '',
  origins: '',
  fields: kind === 'login' ? LOGIN_FIELDS.map(blankField) : [blankField()],
})

export const draftOf = ({ id, kind, name, note = '', origins = [], fields }: VaultItemView): Draft => ({
  id,
  kind,
  name,
  note,
  origins: origins.join('\n'),
  fields: fields.map(({ name, type }) => ({ ...blankField(name), type, was: name })),
})

/**
 * Shortens an address that was copied from the browser to its origin. Anything else stays unchanged, and is refused.
 */
const siteOf = (line: string): string => (/^\S+\.\S+$/.test(line) && originOf(line)) || line

export const inputOf = ({ id, kind, name, note, origins, fields }: Draft): SecretInput => ({
  ...(id && { id }),
  name: name.trim(),
  kind,
  ...(note.trim() && { note: note.trim() }),
  ...(kind === 'login' && { origins: origins.split('\n').flatMap((line) => siteOf(line.trim()) || []) }),
  fields: fields
    // A login needs no TOTP seed, so leave out a new field that is empty.
    .filter(({ name, value, was }) => kind !== 'login' || name !== LOGIN_TOTP || value || was)
    .map(({ name, type, value, was }) => ({
      name: name.trim(),
      type,
      ...(value && { value }),
      ...(was && { was }),
    })),
})
