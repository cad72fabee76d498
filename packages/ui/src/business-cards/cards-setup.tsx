import type { EngineClient } from '@pelmoria/contract'
import { type ComponentProps, useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { useChange } from '../client/use-change'
import { Button, fieldClass, Labelled, Notice, type Tone } from '../kit'
import { ClearKeyButton } from '../settings/clear-key-button'
import { CARDS_SETUP } from './texts'

/** Stores or removes the key of the OCR service. A stored key is never shown. */
export const CardsSetup = ({ client }: { client: EngineClient }) => {
  const { answer: status, set } = useAnswer(client, 'cards.ocrStatus', {})
  const [url, setUrl] = useState('')
  const [secret, setSecret] = useState('')
  const [note, setNote] = useState<{ tone: Tone; text: string } | null>(null)
  const { change } = useChange((text) => setNote(text === null ? null : { tone: 'failed', text }))
  const key = { invokeUrl: url.trim(), secret: secret.trim() }

  const save = () =>
    change(async () => {
      set(await client.call('cards.setClova', key))
      setSecret('')
      setNote({ tone: 'done', text: CARDS_SETUP.saved })
    })
  const clear = () =>
    change(async () => {
      set(await client.call('cards.clearClova', {}))
      setUrl('')
      setSecret('')
      setNote({ tone: 'done', text: CARDS_SETUP.cleared })
    })

  return (
    <div className="flex flex-col gap-2 text-sm">
      <h3 className="font-semibold">{CARDS_SETUP.title}</h3>
      <p className="text-muted-foreground">{CARDS_SETUP.lead}</p>
      <div className="flex flex-col gap-3 rounded-xl border p-3">
        {status && (
          <Notice tone={status.clova ? 'done' : 'quiet'}>
            {status.clova ? CARDS_SETUP.clovaSet : CARDS_SETUP.claudeOnly}
          </Notice>
        )}
        <KeyField
          label={CARDS_SETUP.url}
          placeholder={CARDS_SETUP.urlPlaceholder}
          value={url}
          onText={setUrl}
        />
        <KeyField
          type="password"
          label={CARDS_SETUP.secret}
          placeholder={CARDS_SETUP.secretPlaceholder}
          value={secret}
          onText={setSecret}
        />
        <div className="flex gap-2">
          <Button variant="primary" disabled={!key.invokeUrl || !key.secret} onClick={save}>
            {CARDS_SETUP.save}
          </Button>
          {status?.clova && <ClearKeyButton label={CARDS_SETUP.clear} onClear={clear} />}
        </div>
        <p className="text-xs text-muted-foreground">{CARDS_SETUP.where}</p>
      </div>
      {note && <Notice tone={note.tone}>{note.text}</Notice>}
    </div>
  )
}

type KeyFieldProps = ComponentProps<'input'> & { label: string; onText: (text: string) => void }

const KeyField = ({ label, onText, ...input }: KeyFieldProps) => (
  <Labelled label={label}>
    <input
      {...input}
      autoComplete="off"
      spellCheck={false}
      onChange={({ target }) => onText(target.value)}
      className={fieldClass('w-full')}
    />
  </Labelled>
)
