import { CARD_FIELDS, type CardField, type CardFields, type CardImage } from '@pelmoria/contract'
import type { ChangeEvent } from 'react'
import { dataUrl } from '../attachments'
import { fieldClass, Labelled } from '../kit'
import { CARDS_UI } from './texts'

const FULL_WIDTH: readonly CardField[] = ['email', 'address', 'homepage', 'memo']

export const Photo = ({ image }: { image: CardImage }) => (
  <img
    src={dataUrl(image)}
    alt={CARDS_UI.photo}
    className="max-h-56 w-full rounded-xl bg-muted object-contain"
  />
)

interface FieldsProps {
  value: CardFields
  /** True while the card is being saved: the form closes afterwards, and text typed meanwhile would be lost. */
  readOnly: boolean
  onChange: (value: CardFields) => void
}

/** The input fields of a card. They validate nothing: the engine reports what is wrong. */
export const Fields = ({ value, readOnly, onChange }: FieldsProps) => {
  return (
    <div className="grid gap-x-2 gap-y-3 @3xs:grid-cols-2">
      {CARD_FIELDS.map((field) => {
        const control = {
          value: value[field],
          readOnly,
          autoComplete: 'off',
          spellCheck: false,
          onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
            onChange({ ...value, [field]: target.value }),
          className: fieldClass('w-full'),
        }
        return (
          <Labelled
            key={field}
            label={CARDS_UI.fields[field]}
            className={FULL_WIDTH.includes(field) ? 'col-span-full' : undefined}
          >
            {field === 'memo' ? <textarea rows={3} {...control} /> : <input {...control} />}
          </Labelled>
        )
      })}
    </div>
  )
}
