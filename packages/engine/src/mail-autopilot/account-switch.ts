// Switches the autopilot on and off for an account. Only one PC may run it: a hidden Gmail label names that PC.
import { isDailyCap, MAIL_TONE_MAX, type MethodParams } from '@pelmoria/contract'
import { type GmailLabel, gmail } from '../google'
import { errText, type MailContext } from './mail-context'
import type { MailAutopilotAccount } from './mail-store'
import { LABEL_PREFIX, MAIL_COPY } from './texts'

type Settings = Pick<MailAutopilotAccount, 'accountId' | 'dailyCap' | 'tone'>

/**
 * What is stored for an account that is switched off. `otherPc` is not part of it, because only
 * `stillOwnsAccount` has a new value for it at that point.
 */
const OFF = { enabled: false, historyId: null, ownerLabelId: null, enabledAt: null }

export const setAutopilot = async (
  context: MailContext,
  { accountId, on, dailyCap, tone }: MethodParams<'mail.setAutopilot'>,
): Promise<void> => {
  context.requireAccount(accountId)
  // Both values are checked before anything is stored or sent to Gmail. Undefined means "leave as
  // it is".
  if (dailyCap !== undefined && !isDailyCap(dailyCap)) throw new Error(MAIL_COPY.badCap)
  if (tone !== undefined && (typeof tone !== 'string' || tone.length > MAIL_TONE_MAX)) {
    throw new Error(MAIL_COPY.badTone)
  }
  await context.withAccount(accountId, async () => {
    const stored = context.store.account(accountId)
    // An empty tone is stored as such, since `??` falls back only for a missing one. Control
    // characters except the line break become spaces, so "a\tb" turns into "a b"; letters of other
    // scripts and emoji are kept.
    const settings = {
      accountId,
      dailyCap: dailyCap ?? stored.dailyCap,
      tone: tone?.replace(/[^\n -~\x80-\uffff]/g, ' ').trim() ?? stored.tone,
    }
    // Anything but true counts as off. If the autopilot is already in the wanted state, only the
    // settings are saved and the label in Gmail is left alone.
    if (stored.enabled === (on === true)) context.store.saveAccount(settings)
    else if (stored.enabled) await switchOff(context, settings, stored.ownerLabelId)
    else await switchOn(context, settings)
    context.emitChanged()
  })
}

const switchOn = async (context: MailContext, settings: Settings): Promise<void> => {
  const { accountId } = settings
  const { clock, pcId, replacedPc } = context.deps
  // A refusal still saves the new settings, together with the PC that holds the account. It emits
  // the change itself, because the error skips the emit in `setAutopilot`.
  const refuseIfHeld = (labels: GmailLabel[]) => {
    const otherPc = otherPcIn(labels, pcId)
    if (otherPc === null) return
    context.store.saveAccount({ ...settings, otherPc })
    context.emitChanged()
    throw new Error(MAIL_COPY.otherPc(otherPc))
  }

  const all = await gmail.listLabels(context.api(accountId))
  // The label of a PC that this one replaces does not count as another PC's. It is set aside for
  // the check and deleted only after the check has passed, so a refused attempt leaves it in
  // place.
  const replaced = all.find(({ name }) => name === LABEL_PREFIX + replacedPc?.())
  const labels = all.filter((label) => label !== replaced)
  refuseIfHeld(labels)
  if (replaced) await deleteLabel(context, accountId, replaced.id)
  const name = LABEL_PREFIX + pcId
  // A label that this PC left behind earlier is used again instead of being created twice.
  const own =
    labels.find((label) => label.name === name) ?? (await gmail.createLabel(context.api(accountId), name))
  // The label is created before this second check. If two PCs start together, each has put up its
  // own label before it looks for others, so they can notice each other; both may then refuse.
  try {
    // Checked again: another PC may have switched the autopilot on at the same moment.
    refuseIfHeld(await gmail.listLabels(context.api(accountId)))
    // The starting point in the mailbox is read only once the label is held, and it is saved
    // together with the label's id, by which `stillOwnsAccount` recognises it later.
    const { historyId } = await gmail.getProfile(context.api(accountId))
    const on = { enabled: true, historyId, ownerLabelId: own.id, otherPc: null, enabledAt: clock.now() }
    context.store.saveAccount({ ...settings, ...on })
  } catch (error) {
    await deleteLabel(context, accountId, own.id) // The label would keep every other PC from switching it on.
    throw error
  }
  context.log('mail.autopilot', { accountId, on: true })
}

const switchOff = async (context: MailContext, settings: Settings, labelId: string | null): Promise<void> => {
  // A failed deletion is only logged, so the autopilot is switched off here even when Gmail cannot
  // be reached.
  await deleteLabel(context, settings.accountId, labelId)
  context.store.saveAccount({ ...settings, ...OFF })
  context.log('mail.autopilot', { accountId: settings.accountId, on: false })
}

/** Whether this PC still has the account. If not, switches the autopilot off here and informs the person. */
export const stillOwnsAccount = async (
  context: MailContext,
  { accountId, ownerLabelId }: MailAutopilotAccount,
): Promise<boolean> => {
  const labels = await gmail.listLabels(context.api(accountId))
  const otherPc = otherPcIn(labels, context.deps.pcId)
  // Compared by id, not by name: a label that was deleted and made again under the same name does
  // not count as ours.
  if (otherPc === null && labels.some(({ id }) => id === ownerLabelId)) return true

  await context.withAccount(accountId, async () => {
    const stored = context.store.account(accountId)
    // The account is read again, since it may have been switched off, or on with a new label,
    // while the labels were being fetched. Then nothing is changed here, but the answer for the
    // account passed in is still false.
    if (!stored.enabled || stored.ownerLabelId !== ownerLabelId) return
    // Without another PC, the reason is that our label is gone, so there is nothing to delete.
    if (otherPc !== null) await deleteLabel(context, accountId, ownerLabelId)
    context.store.saveAccount({ accountId, ...OFF, otherPc })
    context.log('mail.autopilot', { accountId, on: false, why: otherPc === null ? 'label-gone' : 'other-pc' })
    context.notify(MAIL_COPY.labelGone(context.labelOf(accountId)))
    context.emitChanged()
  })
  return false
}

/**
 * Returns the id of the first other PC that has a label, or null. With `pcId` "a", a label of the
 * prefix plus "b" gives "b".
 */
const otherPcIn = (labels: GmailLabel[], pcId: string): string | null =>
  labels
    .find(({ name }) => name.startsWith(LABEL_PREFIX) && name !== LABEL_PREFIX + pcId)
    ?.name.slice(LABEL_PREFIX.length) ?? null

/**
 * Never fails because of Gmail: the error is logged and the caller goes on. `switchOn` relies on
 * this to pass on its original error after the cleanup.
 */
const deleteLabel = async (
  context: MailContext,
  accountId: string,
  labelId: string | null,
): Promise<void> => {
  if (!labelId) return
  await gmail
    .deleteLabel(context.api(accountId), labelId)
    .catch((error) => context.log('mail.label.delete.failed', { accountId, error: errText(error) }))
}
