/*
 * Switches the mail autopilot of one account and edits its daily cap and reply tone. The account
 * status from the parent is the truth: each change sends `mail.setAutopilot` and hands the
 * returned status up through `onStatus`, and the new values come back as props. Local state holds
 * only the text being typed, the last values seen in the props, and the outcome of the last
 * change. The form is shown only while the autopilot is on.
 */
import {
  type EngineClient,
  isDailyCap,
  MAIL_CAP_MAX,
  MAIL_TONE_MAX,
  type MailAccountStatus,
  type MailStatus,
} from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, blurOnWheel, fieldClass, Labelled, Notice, Switch } from '../../kit'
import { MAIL_UI } from './texts'

type Props = { client: EngineClient; account: MailAccountStatus; onStatus: (status: MailStatus) => void }

/** The mail autopilot of one Google account. */
export const MailAutopilotControls = ({ client, account, onStatus }: Props) => {
  const { accountId, label, on, dailyCap, tone, readToday, cappedToday, otherPc } = account
  const [failure, setFailure] = useState<string | null>(null)
  const [saved, setSaved] = useState(false)
  const { busy, change } = useChange(setFailure)
  // The cap is kept as text, so the field can be empty or half typed without being forced into a
  // number.
  const [typed, setTyped] = useState({ cap: String(dailyCap), tone })
  const [stored, setStored] = useState({ dailyCap, tone })
  // Resets the form when the stored cap or tone changes: a cap going from 20 to 30 puts "30" in
  // the field and discards unsaved typing. A new status with the same two values leaves the typing
  // alone. Setting state during render makes React render again before it paints, and `stored`
  // must be updated in the same step or the condition would stay true and loop.
  if (stored.dailyCap !== dailyCap || stored.tone !== tone) {
    setStored({ dailyCap, tone })
    setTyped({ cap: String(dailyCap), tone })
  }
  // An emptied field becomes 0 and text that is no number becomes NaN; `isDailyCap` judges the
  // result.
  const cap = Number(typed.cap)
  // The cap is compared as a number, so "020" is no change from 20, while the tone is compared as
  // exact text.
  const canSave = !busy && isDailyCap(cap) && (cap !== dailyCap || typed.tone !== tone)

  // Further typing takes away the "saved" notice, which would no longer match the fields.
  const changeForm = (words: Partial<typeof typed>) => {
    setTyped({ ...typed, ...words })
    setSaved(false)
  }
  // The switch passes no `settings`, so its request carries only the on state and unsaved typing
  // is not sent.
  const setAutopilot = (wanted: boolean, settings?: { dailyCap: number; tone: string }) =>
    change(async () => {
      setSaved(false)
      onStatus(await client.call('mail.setAutopilot', { accountId, on: wanted, ...settings }))
      // Reached only when the call succeeds. A plain switch change leaves `saved` false, so the
      // notice appears for the form alone.
      setSaved(settings !== undefined)
    })
  const save = (event: FormEvent) => {
    event.preventDefault()
    // A busy, invalid or unchanged form sends nothing. Saving passes true because the form exists
    // only while the autopilot is on.
    if (canSave) setAutopilot(true, { dailyCap: cap, tone: typed.tone })
  }

  // A failure takes the place of the hint about another PC, and that hint appears only while the
  // autopilot is off here.
  return (
    <div className="flex flex-col gap-3 rounded-lg bg-ground px-3 py-2.5">
      <Switch
        aria-label={MAIL_UI.switchLabel(label)}
        checked={on}
        aria-disabled={busy}
        onChange={({ target }) => setAutopilot(target.checked)}
      >
        <span className="flex flex-wrap items-baseline gap-x-2">
          <span className="font-medium">{MAIL_UI.title}</span>
          {on && <span className="text-xs text-muted-foreground">{MAIL_UI.today(readToday, dailyCap)}</span>}
        </span>
      </Switch>
      {on && cappedToday > 0 && <Notice tone="waiting">{MAIL_UI.capped(cappedToday)}</Notice>}
      {on && (
        <form onSubmit={save} className="flex flex-col gap-3">
          <label className="flex items-center gap-2 text-xs font-medium text-muted-foreground">
            {MAIL_UI.cap}
            <input
              {...blurOnWheel}
              type="number"
              min={1}
              max={MAIL_CAP_MAX}
              value={typed.cap}
              aria-invalid={!isDailyCap(cap)}
              onChange={({ target }) => changeForm({ cap: target.value })}
              className={fieldClass('w-20')}
            />
            {MAIL_UI.capUnit}
          </label>
          <Labelled label={MAIL_UI.tone}>
            <textarea
              rows={2}
              maxLength={MAIL_TONE_MAX}
              value={typed.tone}
              placeholder={MAIL_UI.tonePlaceholder}
              onChange={({ target }) => changeForm({ tone: target.value })}
              className={fieldClass()}
            />
          </Labelled>
          <div className="flex items-center gap-3">
            <Button type="submit" variant="outline" disabled={!canSave}>
              {MAIL_UI.save}
            </Button>
            {saved && <Notice tone="done">{MAIL_UI.saved}</Notice>}
          </div>
        </form>
      )}
      {failure && <Notice tone="failed">{failure}</Notice>}
      {!failure && !on && otherPc && <Notice tone="waiting">{MAIL_UI.otherPc(otherPc)}</Notice>}
    </div>
  )
}
