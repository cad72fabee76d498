import type { CardImage, CardScan, EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { draftKeyOf } from '../chat/composer/draft-key'
import { useChange } from '../client/use-change'
import { Button, Notice } from '../kit'
import { Fields, Photo } from './card-form'
import { CARDS_UI } from './texts'

/** A typed card has no photo, and an empty scan id. */
export interface Review {
  scan: CardScan
  image?: CardImage
}

/** Reviews that are open, by PC. They outlive their form, which another tab may take away at any time. */
const open = new Map<string, Review>()

export const openReviewOn = (client: EngineClient): Review | undefined =>
  open.get(draftKeyOf(client, 'cards'))

type Props = Review & { client: EngineClient; onDone: () => void }

/** The person corrects what was read before it becomes a card. */
export const ReviewForm = ({ client, scan: first, image, onDone }: Props) => {
  const key = draftKeyOf(client, 'cards')
  const [scan, setScan] = useState(first)
  useEffect(() => {
    if (scan !== first || image) open.set(key, { scan, image })
  }, [key, first, scan, image])
  const { scanId, fields, reader, note } = scan
  const [error, setError] = useState<string | null>(null)
  const saving = useChange(setError)
  const reading = useChange(setError)
  const busy = saving.busy || reading.busy

  const end = () => {
    open.delete(key)
    onDone()
  }
  const save = () =>
    saving.change(() => client.call('cards.save', scanId ? { scanId, fields } : { fields }).then(end))
  const readAgain = (image: CardImage) =>
    reading.change(async () => {
      const again = await client.call('cards.scan', { image, reader: 'claude' })
      setScan((now) => (again.reader === 'none' ? { ...again, fields: now.fields } : again))
    })

  return (
    <>
      {image && <Photo image={image} />}
      <Notice tone={note ? 'waiting' : 'quiet'}>
        {note ?? CARDS_UI.readBy[reader === 'none' ? 'manual' : reader]}
      </Notice>
      <Fields value={fields} onChange={(fields) => setScan((now) => ({ ...now, fields }))} />
      {error && <Notice tone="failed">{error}</Notice>}
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" disabled={busy} loading={saving.busy && CARDS_UI.saving} onClick={save}>
          {CARDS_UI.save}
        </Button>
        {image && reader !== 'claude' && (
          <Button
            disabled={busy}
            loading={reading.busy && CARDS_UI.rescanning}
            onClick={() => readAgain(image)}
          >
            {CARDS_UI.rescan}
          </Button>
        )}
        <Button variant="ghost" disabled={busy} onClick={end}>
          {CARDS_UI.cancel}
        </Button>
      </div>
    </>
  )
}
