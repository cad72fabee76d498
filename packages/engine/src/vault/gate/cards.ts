/*
 * Turns an agent's raw input into the text of an approval card, or into a reason to refuse. Each
 * builder validates the input, looks up what it needs in the vault, and puts the lines together
 * only when nothing is left to refuse. The run, fill and new-password builders also return the
 * checked details beside the summary, so that a decision can be recorded for exactly what the card
 * showed.
 */
import { fields, type SecretValue, secretRequestOf } from '@pelmoria/contract'
import { REQUEST_COPY } from '../requests/texts'
import { type RunPlace, resolveRun } from '../run/resolve-run'
import { envName } from '../run/run-input'
import type { VaultStore } from '../vault-store'
import { runsInlineCode } from './inline-code'
import { newPasswordInput } from './new-password-input'
import { FILL_CARD, type LoginField, NEW_PASSWORD_CARD, NO_PAGE, REQUEST_CARD, RUN_CARD } from './texts'
import type { FilledField, NewPasswordDecision } from './vault-decisions'

/** The text of the card for a vault call, or the reason why the call is refused. */
type VaultCard<More = object> = ({ summary: string } & More) | { refuse: string }

/**
 * Lines whose condition was false are dropped, so optional lines can be written inline as
 * "condition && text".
 */
const cardOf = (...lines: (string | false)[]) => ({ summary: lines.filter(Boolean).join('\n') })

export const vaultRunCard = (
  store: VaultStore,
  input: unknown,
  base: string,
): VaultCard<{ place: RunPlace }> => {
  // A string from resolveRun is the refusal itself; otherwise it is the resolved run.
  const run = resolveRun(store, input, base)
  if (typeof run === 'string') return { refuse: run }
  const { place } = run
  // The program line appears only if the resolved path differs from the name the agent gave. The
  // inline-code hint also looks at the resolved path, with the agent's name left out of the
  // arguments.
  const [named, ...args] = run.input.argv
  const card = cardOf(
    RUN_CARD.head,
    RUN_CARD.argv(run.input.argv),
    place.program !== named && RUN_CARD.program(place.program),
    RUN_CARD.folder(place.realFolder),
    RUN_CARD.values(run.fields.map(fieldLabel)),
    runsInlineCode([place.program, ...args]) && RUN_CARD.inlineCode,
  )
  return { ...card, place }
}

/**
 * Shows the variable only if it differs from the field: "password" gives
 * "shop.password(VAULT_PASSWORD)", while the file field "PEM" gives "api.PEM(파일)".
 */
const fieldLabel = ({ name, field, type }: SecretValue): string => {
  const variable = envName(field)
  return `${name}.${field}${variable === field ? '' : `(${variable})`}${type === 'file' ? RUN_CARD.file : ''}`
}

const isLoginField = (field: unknown): field is LoginField =>
  field === 'username' || field === 'password' || field === 'totp'

export const vaultFillCard = (
  store: VaultStore,
  input: unknown,
  origin: string | null,
): VaultCard<FilledField> => {
  // The default applies only when submit is left out. A value such as 'yes' stays a string and is
  // refused below.
  const { ref, secret: name, field, submit = false } = fields(input)
  if (
    typeof ref !== 'string' ||
    typeof name !== 'string' ||
    !isLoginField(field) ||
    typeof submit !== 'boolean'
  ) {
    return { refuse: FILL_CARD.bad }
  }
  const login = store.loginField(name, field)
  if (!login) return { refuse: FILL_CARD.noLogin(name) }
  if (!origin) return { refuse: NO_PAGE }
  // The page's origin must equal one of the login's stored origins exactly; a longer host that
  // begins with one does not match.
  if (!login.origins.includes(origin)) return { refuse: FILL_CARD.wrongSite(name, login.origins, origin) }
  const isCode = field === 'totp'
  const card = cardOf(
    isCode ? FILL_CARD.codeHead : FILL_CARD.head,
    FILL_CARD.login(name, field),
    FILL_CARD.site(origin),
    submit && FILL_CARD.submits,
    isCode && FILL_CARD.codeEveryTime,
  )
  // The login's value stays out of the result, which holds only the name, the field and the one
  // origin that the card showed.
  return { ...card, name, field, origin }
}

export const vaultNewPasswordCard = (
  store: VaultStore,
  input: unknown,
  origin: string | null,
): VaultCard<NewPasswordDecision> => {
  const wanted = newPasswordInput(input)
  if (!wanted) return { refuse: NEW_PASSWORD_CARD.bad }
  if (!origin) return { refuse: NO_PAGE }
  const { username } = wanted
  // The store settles the final name or says why there is none. The same name goes on the card and
  // into the result, so the login is saved under the name the person saw.
  const named = store.newLoginName(origin, username, wanted.name)
  if ('why' in named) return { refuse: named.why }
  const card = cardOf(
    NEW_PASSWORD_CARD.head,
    NEW_PASSWORD_CARD.site(origin),
    NEW_PASSWORD_CARD.username(username),
    NEW_PASSWORD_CARD.name(named.name),
    NEW_PASSWORD_CARD.boxes(wanted.confirmRef !== undefined),
    NEW_PASSWORD_CARD.hidden,
  )
  return { ...card, origin, username, name: named.name }
}

export const vaultRequestCard = (store: VaultStore, input: unknown): VaultCard => {
  const request = secretRequestOf(input)
  if (!request) return { refuse: REQUEST_COPY.bad }
  const { state, secrets } = store.list()
  // Comes before the name check, because only an open vault can tell which names are taken.
  if (state !== 'ok') return { refuse: REQUEST_CARD.closed(state) }
  if (secrets.some(({ name }) => name === request.name)) return { refuse: REQUEST_CARD.taken(request.name) }
  return cardOf(
    REQUEST_CARD.head,
    REQUEST_CARD.name(request.name),
    REQUEST_CARD.fields(request.fields),
    request.note !== undefined && REQUEST_CARD.note(request.note),
    REQUEST_CARD.hidden,
  )
}
