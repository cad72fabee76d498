import { type BusinessCard, CARD_FIELDS, type CardFields, type EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { useChange } from '../client/use-change'
import { Button, ChevronLeftIcon, InlineConfirm, Notice } from '../kit'
import { draftKeyOf, keptState, useSay } from '../unsaved'
import { Fields, Photo } from './card-form'
import { cardLines } from './card-lines'
import { CARDS_UI } from './texts'

/** The person's changes to a card, and the card as it was before them. */
export type CardChange = { card: BusinessCard; fields: CardFields }

type Props = { client: EngineClient; card: BusinessCard; onBack: (unsaved?: CardChange) => void }

const fieldsOf = (card: BusinessCard) =>
  Object.fromEntries(CARD_FIELDS.map((field) => [field, card[field]])) as CardFields

/**
 * The unsaved change of a card, stored for each PC. The tab can disappear at any time, when another conversation opens.
 */
export const unsavedChange = (client: EngineClient) =>
  keptState<CardChange | undefined>(`${draftKeyOf(client, 'cards')}:changed`, undefined)

/** Edits a card. Later changes of the stored card do not alter the form. */
export const CardPage = ({ client, card, onBack }: Props) => {
  const { id } = card
  const changeOfThisCard = () => {
    const change = unsavedChange(client).get()
    return change?.card.id === id ? change : undefined
  }
  const [base] = useState(() => changeOfThisCard()?.card ?? card)
  const [fields, setFields] = useState(() => changeOfThisCard()?.fields ?? fieldsOf(card))
  const image = useAnswer(client, 'cards.image', card.hasImage ? { id } : null).answer?.image
  const [question, setQuestion] = useState<'open' | 'closed'>()
  const [error, setError] = useState<string | null>(null)

  const changeFields = (fields: CardFields) => {
    unsavedChange(client).set({ card: base, fields })
    setFields(fields)
  }
  const leave = (unsaved?: CardChange) => {
    if (changeOfThisCard()) unsavedChange(client).set(undefined)
    onBack(unsaved)
  }
  // Saves only the changed fields, since another device may have changed the others.
  const changed = Object.fromEntries(
    CARD_FIELDS.filter((field) => fields[field] !== base[field]).map((field) => [field, fields[field]]),
  )
  const say = useSay(setError)
  const { busy, change } = useChange((text) => {
    if (text === null || question === 'open') return setError(text)
    const again = () => client.call('cards.save', { id, fields: changed })
    // The person may have left the form meanwhile. Closing the tab keeps the unsaved change; going back drops it, so
    // then offer to save it again.
    say(text, { name: cardLines(card).title, ...(changeOfThisCard() ? { kept: true } : { again }) })
  })
  const save = () => change(() => client.call('cards.save', { id, fields: changed }).then(() => leave()))
  const goBack = () => leave(!busy && Object.keys(changed).length > 0 ? { card: base, fields } : undefined)
  const remove = () => change(() => client.call('cards.remove', { id }).then(() => leave()))

  return (
    <>
      <Button variant="ghost" size="sm" onClick={goBack} className="-ml-2 self-start">
        <ChevronLeftIcon size={14} />
        {CARDS_UI.back}
      </Button>
      {image && <Photo image={image} />}
      <Fields value={fields} readOnly={busy} onChange={changeFields} />
      {error && <Notice tone="failed">{error}</Notice>}
      {question === 'open' ? (
        <InlineConfirm
          label={CARDS_UI.removeAsk}
          confirmLabel={CARDS_UI.removeAgree}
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
            // Returns the focus to this button after the question in its place has closed.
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
