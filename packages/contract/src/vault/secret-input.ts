/*
 * Validates what a person enters for a vault item and returns texts to show, not exceptions.
 * `secretInputProblems` checks the name and note, then branches by kind into the login or token
 * rules, and drops the entries that are null, false or empty. The name, field and note checks are
 * exported, so requests from agents follow the same rules.
 */
import { isVisibleText } from '../common/visible-text'
import { loginOrigin } from './login-origin'
import { VAULT_COPY } from './texts'
import { parseTotp } from './totp'
import type { SecretFieldType, SecretKind } from './vault-item'

export interface SecretFieldInput {
  name: string
  type: SecretFieldType
  /** A text, or the path of a file on this PC. Missing or empty: the stored value stays. */
  value?: string
  /** The field's name before this edit. */
  was?: string
}

export interface SecretInput {
  /** Absent for a new item. */
  id?: string
  name: string
  kind: SecretKind
  note?: string
  origins?: string[]
  fields: SecretFieldInput[]
}

export const LOGIN_FIELDS = ['username', 'password'] as const
export const LOGIN_TOTP = 'totp'

const NAME = /^[a-z0-9][a-z0-9-]{0,39}$/
const FIELD = /^[A-Z][A-Z0-9_]{0,63}$/
/** Environment variables that would change how a program runs. */
const RESERVED_FIELD = /^(?:(?:PATH|NODE_OPTIONS|BASH_ENV|ENV|HOME)$|LD_|DYLD_|PYTHON|GIT_)/

export const secretNameProblem = (name: string): string | null => (NAME.test(name) ? null : VAULT_COPY.name)

/**
 * The form is checked first, so `path` gets the message about form and `PATH` the one about
 * reserved names.
 */
export const fieldNameProblem = (name: string): string | null => {
  if (!FIELD.test(name)) return VAULT_COPY.field
  return RESERVED_FIELD.test(name) ? VAULT_COPY.reserved(name) : null
}

/**
 * An empty note is invalid here, but `secretInputProblems` skips it and treats it as no note.
 */
export const isValidSecretNote = (note: string): boolean =>
  note !== '' && note.length <= 200 && isVisibleText(note)

/** All problems of an input, in the order in which they are shown. */
export const secretInputProblems = (input: SecretInput, isNew: boolean): string[] =>
  [
    secretNameProblem(input.name),
    input.note && !isValidSecretNote(input.note) && VAULT_COPY.note,
    ...(input.kind === 'login' ? loginProblems(input) : tokenProblems(input)),
    isNew && input.fields.some(({ value }) => !value) && VAULT_COPY.empty,
  ].filter((problem): problem is string => !!problem)

const loginProblems = ({ fields, origins = [] }: SecretInput) => {
  const names = fields.map(({ name }) => name)
  // The one-time code field is optional: it is expected only if the input has it.
  const expected = [...LOGIN_FIELDS, ...(names.includes(LOGIN_TOTP) ? [LOGIN_TOTP] : [])]
  // Equal length together with every expected name rules out extras and duplicates. Two `username`
  // fields have the right count but lack `password`.
  const hasLoginFields =
    names.length === expected.length &&
    expected.every((name) => names.includes(name)) &&
    fields.every(({ type }) => type === 'text')
  // An empty value is not parsed, because an edit may leave it out to keep the stored one. A field
  // of type `file` is already reported by the check above.
  const totp = fields.find(({ name, type }) => name === LOGIN_TOTP && type === 'text')?.value
  return [
    !hasLoginFields && VAULT_COPY.loginFields,
    totp && !parseTotp(totp) && VAULT_COPY.totp,
    origins.length === 0 && VAULT_COPY.noOrigin,
    ...origins.filter((origin) => !loginOrigin(origin)).map(VAULT_COPY.origin),
  ]
}

const tokenProblems = ({ fields }: SecretInput) => {
  if (fields.length === 0) return [VAULT_COPY.noFields]
  const names = fields.map(({ name }) => name)
  // Only repeats are reported, not the first occurrence: in `A, B, A` the last one has `indexOf`
  // 0, below its position 2.
  return names.flatMap((name, at) => [
    fieldNameProblem(name),
    names.indexOf(name) < at && VAULT_COPY.duplicateField(name),
  ])
}
