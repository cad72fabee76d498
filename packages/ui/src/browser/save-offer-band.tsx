import {
  type LoginSaveOffer,
  SAVE_OFFER_NAME_MAX,
  type SaveOfferAnswer,
  type SaveOfferChoice,
} from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { Button, fieldClass, LockIcon, Notice } from '../kit'
import { hostOf } from '../vault/texts'
import { BROWSER_COPY } from './texts'

interface Props {
  offer: LoginSaveOffer
  onAnswer(choice: SaveOfferChoice, name?: string): Promise<SaveOfferAnswer>
}

/** Offers to store a login that the person has just typed. It disappears with the next state that has no offer. */
export const SaveOfferBand = ({ offer: { origin, username, update, name: suggested }, onAnswer }: Props) => {
  const [name, setName] = useState(suggested)
  const [busy, setBusy] = useState(false)
  const [why, setWhy] = useState<string>()

  const answer = async (choice: SaveOfferChoice, chosenName?: string) => {
    setBusy(true)
    await onAnswer(choice, chosenName).then(
      (answered) => setWhy(answered.why),
      () => {}, // the offer stays open for another try
    )
    setBusy(false)
  }
  const save = (event: FormEvent) => {
    event.preventDefault()
    void answer('save', update ? undefined : name)
  }

  return (
    <section
      aria-label={BROWSER_COPY.offer}
      className="mx-3 mb-2 shrink-0 rounded-xl border border-border p-3"
    >
      <form onSubmit={save} className="flex flex-col gap-2 text-sm">
        <div className="flex gap-2">
          <LockIcon size={16} className="mt-0.5 shrink-0 text-accent-text" />
          <div className="min-w-0">
            <p role="status" className="font-medium wrap-anywhere">
              {(update ? BROWSER_COPY.updateAsk : BROWSER_COPY.saveAsk)(hostOf(origin))}
            </p>
            <p className="truncate text-xs text-muted-foreground">{BROWSER_COPY.user(username)}</p>
          </div>
        </div>
        {!update && (
          <label className="flex items-center gap-2 pl-6">
            <span className="shrink-0 text-xs text-muted-foreground">{BROWSER_COPY.name}</span>
            <input
              value={name}
              maxLength={SAVE_OFFER_NAME_MAX}
              spellCheck={false}
              autoComplete="off"
              onChange={({ target }) => setName(target.value)}
              className={fieldClass('min-w-0 flex-1')}
            />
          </label>
        )}
        {why && (
          <Notice tone="failed" className="pl-6 text-xs">
            {why}
          </Notice>
        )}
        <div className="flex flex-wrap gap-2 pl-6">
          <Button type="submit" variant="primary" disabled={busy || (!update && !name.trim())}>
            {update ? BROWSER_COPY.update : BROWSER_COPY.save}
          </Button>
          <Button disabled={busy} onClick={() => answer('dismiss')}>
            {BROWSER_COPY.notNow}
          </Button>
          <Button variant="ghost" disabled={busy} onClick={() => answer('never')}>
            {BROWSER_COPY.never}
          </Button>
        </div>
      </form>
    </section>
  )
}
