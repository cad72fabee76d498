import { type BusinessCard, CARD_FIELDS, type CardFields, type EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { useChange } from '../client/use-change'
import { Button, ChevronLeftIcon, InlineConfirm, Notice } from '../kit'
import { Fields, Photo } from './card-form'
import { CARDS_UI } from './texts'

type Props = { client: EngineClient; card: BusinessCard; onBack: () => void }

const fieldsOf = (card: BusinessCard) =>
  Object.fromEntries(CARD_FIELDS.map((field) => [field, card[field]])) as CardFields

/** Edits the copy of the card that it was opened with. */
export const CardPage = ({ client, card, onBack }: Props) => {
  const { id } = card
  const [fields, setFields] = useState(() => fieldsOf(card))
  const image = useAnswer(client, 'cards.image', card.hasImage ? { id } : null).answer?.image
  const [question, setQuestion] = useState<'open' | 'closed'>()
  const [error, setError] = useState<string | null>(null)
  const { busy, change } = useChange(setError)

  const save = () => change(() => client.call('cards.save', { id, fields }).then(onBack))
  const remove = () => change(() => client.call('cards.remove', { id }).then(onBack))

  return (
    <>
      <Button variant="ghost" size="sm" onClick={onBack} className="-ml-2 self-start">
        <ChevronLeftIcon size={14} />
        {CARDS_UI.back}
      </Button>
      {image && <Photo image={image} />}
      <Fields value={fields} onChange={setFields} />
      {error && <Notice tone="failed">{error}</Notice>}
      {question === 'open' ? (
        <InlineConfirm
          label={CARDS_UI.removeAsk}
          answer={CARDS_UI.removeAgree}
          variant="danger"
          busy={busy}
          onAgree={remove}
          onCancel={() => setQuestion('closed')}
        >
          {CARDS_UI.removeAsk}
        </InlineConfirm>
      ) : (
        <div className="flex justify-between gap-2">
          <Button variant="primary" loading={busy && CARDS_UI.saving} onClick={save}>
            {CARDS_UI.save}
          </Button>
          <Button
            // It takes the focus back from the question that stood in its place.
            autoFocus={question === 'closed'}
            variant="ghost"
            disabled={busy}
            onClick={() => setQuestion('open')}
            className="text-danger"
          >
            {CARDS_UI.remove}
          </Button>
        </div>
      )}
    </>
  )
}
