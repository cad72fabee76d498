import { secretRequestOf } from '@pelmoria/contract'
import { type FormEvent, useId, useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, fieldClass, multilinePaste, Notice, tooltip } from '../../kit'
import { UI } from '../../texts'
import { cardPlaceOf, useKeptState } from '../../unsaved'
import { CaptionedBox } from './call-detail'
import { CardFrame } from './card-frame'
import type { CardProps } from './card-props'
import { APPROVAL_COPY } from './texts'
import { useFilledFields } from './use-filled-fields'

/** Asks the person to put a new secret into the vault. At the PC they type it here; the agent never sees it. */
export const VaultRequestCard = ({ approval, onDecide, atPc, onVaultAnswer, client }: CardProps) => {
  const [head = '', ...more] = approval.summary.split('\n')
  const answer = atPc ? onVaultAnswer : undefined
  const request = answer ? secretRequestOf(approval.input) : null
  const filled = useFilledFields((answer && client) ?? null, approval.id)
  const [values, setValues] = useKeptState<Record<string, string>>(cardPlaceOf(approval.id), () => ({}))
  const [problem, setProblem] = useState<string | null>(null)
  const { busy, change } = useChange(setProblem)
  const form = useId()
  const ready = request?.fields.every((field) => values[field] || filled.fields.includes(field)) ?? false

  const save = (event: FormEvent) => {
    event.preventDefault()
    if (!answer || !ready) return
    change(async () => {
      await answer(values)
      setValues({})
    })
  }

  const decline = () => {
    setValues({})
    onDecide('decline')
  }

  return (
    <CardFrame label={APPROVAL_COPY.approvalCard(head)}>
      <h3 className="text-lg font-semibold wrap-anywhere">{head}</h3>
      <CaptionedBox>{more.join('\n')}</CaptionedBox>
      {request && (
        <form
          id={form}
          onSubmit={save}
          className="grid grid-cols-[fit-content(40%)_1fr] items-center gap-x-3 gap-y-2"
        >
          {request.fields.map((field) => {
            const hint = filled.fields.includes(field)
              ? UI.vaultRequestFilled(siteOf(filled.from[field]))
              : undefined
            return (
              <label key={field} className="contents">
                <span {...tooltip(field)} className="truncate font-mono text-sm">
                  {field}
                </span>
                <input
                  type="password"
                  autoComplete="off"
                  spellCheck={false}
                  aria-label={field}
                  value={values[field] ?? ''}
                  placeholder={hint}
                  {...tooltip(hint)}
                  onChange={(event) => setValues({ ...values, [field]: event.target.value })}
                  onPaste={multilinePaste((text) => setValues({ ...values, [field]: text }))}
                  className={fieldClass()}
                />
              </label>
            )
          })}
          <p className="col-span-2 text-xs text-muted-foreground">{UI.vaultRequestHint}</p>
          {problem && (
            <Notice tone="failed" className="col-span-2">
              {problem}
            </Notice>
          )}
        </form>
      )}
      <div className="flex flex-wrap gap-2">
        {request && (
          <Button type="submit" form={form} variant="primary" size="lg" disabled={!ready || busy}>
            {UI.vaultRequestSave}
          </Button>
        )}
        <Button variant="outline" size="lg" onClick={decline}>
          {UI.decline}
        </Button>
      </div>
      {!answer && <p className="text-xs text-muted-foreground">{UI.vaultRequestAtPc}</p>}
    </CardFrame>
  )
}

const siteOf = (origin = ''): string => (URL.canParse(origin) ? new URL(origin).host : origin)
