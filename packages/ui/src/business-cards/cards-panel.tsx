import { type CardScan, EMPTY_CARD_FIELDS, type EngineClient } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { isSendableImage, toImageInput } from '../attachments'
import { useAnswer } from '../client/use-answer'
import { useChange } from '../client/use-change'
import { Button, CameraIcon, FileInput, Notice, UNDO_MS, UndoBar, useTemporary } from '../kit'
import { CardList } from './card-list'
import { type CardChange, CardPage, unsavedChange } from './card-page'
import { CardReview } from './card-review'
import { ReviewForm } from './review-form'
import { CARDS_UI } from './texts'
import { useViewFocus } from './use-view-focus'

const TYPED: CardScan = { scanId: '', fields: EMPTY_CARD_FIELDS, reader: 'none', language: null }

/** The business-card book. An opened card covers the review of a new one, which appears when the card is closed. */
export const CardsPanel = ({ client }: { client: EngineClient }) => {
  const { answer, problem, reload } = useAnswer(
    client,
    'cards.list',
    {},
    ({ type }) => type === 'cards.changed',
  )
  const [opened, setOpened] = useState(() => unsavedChange(client).get()?.card)
  const [review, setReview] = useState(() => CardReview.findUnfinished(client))
  const [scanError, setScanError] = useState<string | null>(null)
  const reading = useChange(setScanError)
  const covering = opened ?? review
  const { list, view } = useViewFocus(covering)
  if (scanError && review) setScanError(null)

  const scan = (file: File) =>
    reading.change(async () => {
      if (!isSendableImage(file)) throw new Error(CARDS_UI.badFile)
      setReview(await CardReview.read(client, toImageInput(file)))
    })
  const startTyping = () => {
    flushSync(() => setReview(new CardReview(client, TYPED)))
    view.current?.querySelector('input')?.focus() // the form has just opened
  }
  const followRead = useEffectEvent(() => {
    const read = CardReview.pendingRead(client)
    if (read) reading.change(async () => setReview(await read))
  })
  useEffect(() => followRead(), [])
  const [unsaved, setUnsaved] = useTemporary<CardChange>(UNDO_MS)
  const closeCard = (leftUnsaved?: CardChange) => {
    setUnsaved(leftUnsaved)
    // Another card may be open by the time a save is answered.
    setOpened((now) => (now === opened ? undefined : now))
    void reload()
  }
  const restoreChange = (change: CardChange) => {
    setUnsaved(undefined)
    unsavedChange(client).set(change)
    setOpened(change.card)
  }
  const closeReview = () => {
    setReview(undefined)
    void reload()
  }

  const failed = problem !== undefined
  const error = scanError ?? (failed && CARDS_UI.failed)
  return (
    <div className="@container mx-auto max-w-2xl pt-1 text-sm">
      <div ref={list} hidden={covering !== undefined} className="flex flex-col gap-3">
        <div className="flex flex-wrap gap-2">
          <TakePhotoButton reading={reading.busy} onFile={scan} />
          <Button disabled={reading.busy} onClick={startTyping}>
            {CARDS_UI.type}
          </Button>
        </div>
        {error && <Notice tone="failed">{error}</Notice>}
        <CardList cards={answer?.cards} failed={failed} onOpen={setOpened} />
        <p className="text-xs text-muted-foreground">{CARDS_UI.where}</p>
        {unsaved && (
          <div className="sticky bottom-0 z-10">
            <UndoBar onUndo={() => restoreChange(unsaved)}>{CARDS_UI.unsaved}</UndoBar>
          </div>
        )}
      </div>
      {covering && (
        // The bottom padding keeps the buttons clear of the assistant's floating button.
        <div ref={view} tabIndex={-1} className="flex flex-col gap-3 pb-12 outline-none">
          {opened ? (
            <CardPage client={client} card={opened} onBack={closeCard} />
          ) : (
            review && <ReviewForm review={review} onDone={closeReview} />
          )}
        </div>
      )}
    </div>
  )
}

const TakePhotoButton = ({ reading, onFile }: { reading: boolean; onFile: (file: File) => void }) => {
  const picker = useRef<HTMLInputElement>(null)
  return (
    <>
      <FileInput
        ref={picker}
        accept="image/*"
        capture="environment"
        aria-label={CARDS_UI.fileLabel}
        onFiles={([file]) => file && onFile(file)}
      />
      <Button variant="primary" loading={reading && CARDS_UI.reading} onClick={() => picker.current?.click()}>
        <CameraIcon size={14} />
        {CARDS_UI.take}
      </Button>
    </>
  )
}
