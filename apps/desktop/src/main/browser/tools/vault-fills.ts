// Tools that move a secret between the vault and a page. The agent never sees the secret.
import { type FillField, originOf } from '@pelmoria/contract'
import { toolText, type VaultBrowser } from '@pelmoria/engine'
import { type FillRefusal, fillJs, noElement, refDigits, type ValueResult, valueJs } from '../page-scripts'
import { type AiTab, Refused } from './ai-tab'
import { FILL_COPY, NEW_PASSWORD_COPY, REQUEST_FILL_COPY } from './texts'

/** A tool is offered only if its operations are given. */
export interface BrowserToolOptions {
  login?: VaultBrowser['vaultLogin']
  newPassword?: VaultBrowser['vaultNewPassword']
  requestFill?: VaultBrowser['vaultRequestFill']
}
/**
 * With `Required`, a fill function gets an operation that is surely there. Only the options above
 * allow it to be absent.
 */
type Operations = Required<BrowserToolOptions>

/**
 * Asks the vault for a grant, checks the tab against it, then lets a script in the page write the
 * value. The agent gets back only the names of the secret and the field, with the tab's title and
 * address.
 */
export const fillSecret = async (
  tab: AiTab,
  { ref, secret, field, submit = false }: { ref: string; secret: string; field: FillField; submit?: boolean },
  login: Operations['login'],
  signal: AbortSignal,
) => {
  // Use up the approval first. If one were left over after a refusal, it would count for the next fill.
  const grant = login(tab.sessionKey, secret, field)
  tab.refuseIfOnMeet()
  refuseFrame(tab, ref)
  // A missing grant is reported only now, so a refusal by the two checks above comes first.
  if (!grant) throw new Refused(FILL_COPY.noVault)
  await tab.point(ref, 'type', signal)
  // The origin is read after `point`, since the page can move to another site during that wait.
  // The match is exact, so a subdomain of an allowed site does not pass.
  const origin = grant.origins.find((allowed) => allowed === tab.origin)
  if (!origin) throw new Refused(FILL_COPY.refused.origin)

  // Recorded before the script runs, so that a fill that breaks off halfway is on record too.
  tab.filled.add(tab.sessionKey, field, grant.value)
  await runFiller(tab, fillJs(ref, grant.value, field, grant.origins, submit), FILL_COPY.failed)
  // Reached only when the script reported success; a refused fill throws before this.
  grant.used(origin)
  return tab.say(`filled ${secret}.${field} · ${tab.titleAndUrl}`)
}

export const fillNewPassword = async (
  tab: AiTab,
  { ref, confirmRef, username, name }: { ref: string; confirmRef?: string; username: string; name?: string },
  newPassword: Operations['newPassword'],
  signal: AbortSignal,
) => {
  const login = newPassword(tab.sessionKey, username, name)
  if (!login) throw new Refused(NEW_PASSWORD_COPY.undecided)
  tab.refuseIfOnMeet()
  // Compares the digits, not the whole refs, so that two spellings with the same digits count as
  // one field.
  if (confirmRef && refDigits(confirmRef) === refDigits(ref)) throw new Refused(NEW_PASSWORD_COPY.sameField)
  const fields = confirmRef ? [ref, confirmRef] : [ref]
  for (const field of fields) refuseFrame(tab, field)
  await tab.point(ref, 'type', signal)
  if (tab.origin !== login.origin) throw new Refused(FILL_COPY.refused.origin)

  // Goes through the fields in turn and stops at the first refusal. It never submits the form.
  const fillAll = async (value: string | null, failure: string) => {
    for (const field of fields)
      await runFiller(tab, fillJs(field, value, 'password', [login.origin], false), failure)
  }
  await fillAll(null, FILL_COPY.silent) // only tests the fields, before the password is saved
  // From here on the vault keeps the login even if the page then refuses the value, which is why
  // that failure gets its own message with the login's name.
  const saved = login.save()
  if (!saved.ok) throw new Refused(saved.why)
  tab.filled.add(tab.sessionKey, 'password', saved.value)
  await fillAll(saved.value, `${FILL_COPY.failed}.`).catch(({ message }: Refused) => {
    throw new Refused(NEW_PASSWORD_COPY.notFilled(login.name, message))
  })
  return tab.say(`${NEW_PASSWORD_COPY.done(login.name, fields.length > 1)} · ${tab.titleAndUrl}`)
}

export const fillRequest = async (
  tab: AiTab,
  { field, key = '', ref = '' }: { field: string; key?: string; ref?: string },
  requestFill: Operations['requestFill'],
) => {
  // True when both are given or both are missing. With a `key` and no `ref`, `false === true` lets
  // the call go on.
  if (!field || !key === !ref) throw new Refused(REQUEST_FILL_COPY.bad)
  tab.refuseIfOnMeet()
  const { value, site } = key ? findHiddenKey(tab, key) : await readFieldValue(tab, ref)
  if (tab.holdsFilledSecret(value)) throw new Refused(REQUEST_FILL_COPY.secret)
  if (!site) throw new Refused(REQUEST_FILL_COPY.noSite)
  const card = requestFill(tab.sessionKey, field, value, site)
  if (!card.ok) throw new Refused(card.why)
  return toolText(REQUEST_FILL_COPY.done(field, card.name, card.missing))
}

const findHiddenKey = (tab: AiTab, handle: string) => {
  const key = tab.keys.value(handle)
  if (!key) throw new Refused(REQUEST_FILL_COPY.noKey(handle))
  if (key.origins.length > 1) throw new Refused(REQUEST_FILL_COPY.manySites(key.origins))
  // Without any origin the site is undefined, which `fillRequest` refuses with `noSite`.
  return { value: key.value, site: key.origins[0] }
}

const readFieldValue = async (tab: AiTab, ref: string) => {
  refuseFrame(tab, ref)
  const read = await runHidingErrors<ValueResult>(tab, valueJs(ref), FILL_COPY.silent)
  if (!read.ok) throw new Refused(noElement(ref))
  if ('secret' in read) throw new Refused(REQUEST_FILL_COPY.secret)
  // The site comes from the origin that the script reported together with the value, not from
  // `tab.origin`, which may have changed since.
  return { value: read.value, site: originOf(read.origin) }
}

/** The vault fills only fields of the top page, not of frames inside it. */
const refuseFrame = (tab: AiTab, ref: string): void => {
  if (tab.frameOf(ref)) throw new Refused(FILL_COPY.refused.frame)
}

/** Replaces the script's own error, which could quote the script and the secret in it. */
const runHidingErrors = <T>(tab: AiTab, code: string, failure: string): Promise<T> =>
  tab.run<T>(code).catch((error: unknown) => {
    throw error instanceof Refused ? error : new Refused(failure)
  })

const runFiller = async (tab: AiTab, code: string, failure: string): Promise<void> => {
  const answer = await runHidingErrors<FillRefusal | 'filled' | 'ok'>(tab, code, failure)
  // Any answer but the two successes is looked up as a reason for refusal; one without a text
  // becomes "not filled".
  if (answer !== 'filled' && answer !== 'ok') throw new Refused(FILL_COPY.refused[answer] ?? 'not filled')
}
