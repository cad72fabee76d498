import { useEffect, useEffectEvent } from 'react'
import { Button, Notice, usePageStore } from '../kit'
import { Fields, Photo } from './card-form'
import type { CardReview } from './card-review'
import { CARDS_UI } from './texts'

/** The form in which the person corrects the fields of a photo before they are saved as a card. */
export const ReviewForm = ({ review, onDone }: { review: CardReview; onDone: () => void }) => {
  const { image } = review
  const { scan, busy, error, ended } = usePageStore(review)
  const { fields, reader, note } = scan
  const done = useEffectEvent(onDone)
  useEffect(() => {
    if (ended) done()
  }, [ended])

  return (
    <>
      {image && <Photo image={image} />}
      <Notice tone={note ? 'waiting' : 'quiet'}>
        {note ?? CARDS_UI.readBy[reader === 'none' ? 'manual' : reader]}
      </Notice>
      <Fields value={fields} readOnly={busy === 'saving'} onChange={(fields) => review.write(fields)} />
      {error && <Notice tone="failed">{error}</Notice>}
      <div className="flex flex-wrap gap-2">
        <Button
          variant="primary"
          disabled={!!busy}
          loading={busy === 'saving' && CARDS_UI.saving}
          onClick={() => review.save()}
        >
          {CARDS_UI.save}
        </Button>
        {image && reader !== 'claude' && (
          <Button
            disabled={!!busy}
            loading={busy === 'reading' && CARDS_UI.rescanning}
            onClick={() => review.readAgain(image)}
          >
            {CARDS_UI.rescan}
          </Button>
        )}
        <Button variant="ghost" disabled={!!busy} onClick={() => review.end()}>
          {CARDS_UI.cancel}
        </Button>
      </div>
    </>
  )
}
