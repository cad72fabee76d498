/*
 * Edits the spending limits and the switch for runs from other PCs. The shown settings are the
 * reply to the last save, or the first answer before any save, so nothing is loaded again after
 * saving. Typed amounts live apart in `edit` until they are saved.
 */
import type { EngineClient, ImageSettings, MethodParams } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { Button, fieldClass, Notice } from '../../kit'
import { Footnote, Group, Row, Rows, SwitchRow } from '../../settings/parts'
import { LIMITS } from './texts'
import { useAct } from './use-act'

/**
 * The amounts are kept as text because a half-typed '5.' would lose its point as a number.
 */
const amountsOf = ({ dailyCapUsd, conversationCapUsd, remote }: ImageSettings) => ({
  day: String(dailyCapUsd),
  conversation: String(conversationCapUsd),
  auto: String(remote.autoUsd),
})

/**
 * The blank check is needed because `Number('')` is 0, which would turn an empty field into a
 * limit of zero. '12.5' passes and 'abc' gives NaN and fails.
 */
const isAmount = (text: string): boolean => text.trim() !== '' && Number.isFinite(Number(text))

/** How much may be spent without asking, and whether the person's other PCs may spend it too. */
export const ImageLimitsSection = ({ client }: { client: EngineClient }) => {
  const { answer } = useAnswer(client, 'image.settings', {})
  const [saved, setSaved] = useState<ImageSettings>()
  // Undefined until something is typed. The first change copies all three amounts in, and the save
  // button shows from then on.
  const [edit, setEdit] = useState<ReturnType<typeof amountsOf>>()
  const { note, act } = useAct()
  const settings = saved ?? answer
  if (!settings) return null

  const amounts = edit ?? amountsOf(settings)
  // Takes a partial change: the switch sends only `remote.accept`, the form sends the amounts.
  const save = (change: MethodParams<'image.setSettings'>) =>
    act(async () => {
      setSaved(await client.call('image.setSettings', change))
      // Reached only when the call succeeded, so a failed save keeps what was typed.
      setEdit(undefined)
    }, LIMITS.saved)
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // The amount for remote runs is sent along even while its row is hidden.
    save({
      dailyCapUsd: Number(amounts.day),
      conversationCapUsd: Number(amounts.conversation),
      remote: { autoUsd: Number(amounts.auto) },
    })
  }
  const amountRow = (amount: keyof typeof amounts) => (
    <Row
      name={LIMITS[amount]}
      actions={
        <>
          $
          <input
            inputMode="decimal"
            autoComplete="off"
            aria-label={LIMITS[amount]}
            value={amounts[amount]}
            onChange={({ target }) => setEdit({ ...amounts, [amount]: target.value })}
            className={fieldClass('w-24 text-right tabular-nums')}
          />
        </>
      }
    />
  )
  return (
    <Group title={LIMITS.title} lead={LIMITS.lead}>
      <form onSubmit={submit} className="flex flex-col gap-2">
        <Rows>
          {amountRow('day')}
          {amountRow('conversation')}
        </Rows>
        <Rows>
          <SwitchRow
            label={LIMITS.accept}
            on={settings.remote.accept}
            onChange={(accept) => save({ remote: { accept } })}
          />
          {settings.remote.accept && amountRow('auto')}
        </Rows>
        <Footnote>{LIMITS.autoHint}</Footnote>
        {edit && (
          <Button
            type="submit"
            variant="primary"
            className="self-start"
            disabled={!Object.values(edit).every(isAmount)}
          >
            {LIMITS.save}
          </Button>
        )}
      </form>
      {note && <Notice {...note} />}
    </Group>
  )
}
