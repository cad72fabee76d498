/*
 * Loads one document of a room and lets the person read or edit it. An edit is held in two places:
 * the state decides whether the editor is open, and the `documentEdit` store is filled once
 * something is typed. An open editor with an empty store therefore has no changes, and a reload
 * may replace its content. A save carries the version on which the edit is based, so that a change
 * by someone else shows up as a conflict.
 */
import type { RoomDocument } from '@pelmoria/contract'
import { useCallback, useEffect, useRef, useState } from 'react'
import { ChatMarkdown } from '../../chat'
import { useChange } from '../../client/use-change'
import {
  ArrowLeftIcon,
  Badge,
  Button,
  fieldClass,
  Labelled,
  LoadingState,
  Notice,
  ScrollArea,
  UNDO_MS,
  UndoBar,
  useTemporary,
} from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { documentLine } from '../state/labels'
import { type DocumentEdit, documentEdit } from '../state/unfinished'
import { ROOM } from '../texts'

type Props = { rooms: RoomsApi; me: string | null; id: string; onBack: () => void }

/**
 * The conflict is recognised by a code inside the error's message, so an error must reach this
 * check before its text is replaced.
 */
const isConflict = ({ message }: Error) => message.includes('document_conflict')

/** A document of a room, which every member may edit. Pass the id as `key`. */
export const DocumentView = ({ rooms, me, id, onBack }: Props) => {
  const [document, setDocument] = useState<RoomDocument>()
  // A stored edit opens the editor at once, even before the document has loaded.
  const [edit, setEdit] = useState(() => documentEdit(me, id).get())
  const [error, setError] = useState<string | null>(null)
  // The reload button below appears when `error` equals `ROOM.conflict`, so a conflict has to
  // become exactly that text here.
  const { change } = useChange(setError, (error) => (isConflict(error) ? ROOM.conflict : error.message))
  /** The content of the last failed save. The room may have stored it, if only the response was lost. */
  const failedSave = useRef<DocumentEdit>(undefined)

  const load = useCallback(() => {
    rooms.document(id).then(
      (loaded) => {
        setDocument(loaded)
        // An open editor in which nothing was typed shows the new version too.
        setEdit((open) => (open && !documentEdit(me, id).get() ? loaded : open))
        setError(null)
      },
      ({ message }: Error) => setError(message),
    )
  }, [rooms, me, id])
  // `onChange` returns the function that ends the subscription, and React calls it as the cleanup
  // of this effect.
  useEffect(() => {
    load()
    // Load changes of others until the person edits something: an edit of an outdated version could not be saved.
    return rooms.onChange(({ what }) => {
      // Reads the store at the time of the event rather than the `edit` state, so the subscription
      // need not be renewed with each typed character.
      if (what === 'documents' && !documentEdit(me, id).get()) load()
    })
  }, [load, rooms, me, id])

  // Store and state are set together. With the state alone, the next change by someone else would
  // load over the typed text.
  const storeEdit = (next: DocumentEdit) => {
    documentEdit(me, id).set(next)
    setEdit(next)
  }
  const discardEdit = () => {
    documentEdit(me, id).set(undefined)
    setEdit(undefined)
  }
  const [discarded, setDiscarded] = useTemporary<DocumentEdit>(UNDO_MS)
  // The edit is read before it is discarded. If nothing was typed, the store is empty and no undo
  // bar appears.
  const cancelEdit = () => {
    setDiscarded(documentEdit(me, id).get())
    discardEdit()
  }
  /**
   * A conflict may come from our own last save, whose response was lost. If the room has that content, save on top of
   * it.
   */
  const saveToRoom = async (next: DocumentEdit) => {
    // Suppose an edit based on version 3 is stored as version 4, but the response is lost. The
    // next save still sends 3 and gets a conflict. If the room's title and body equal those of the
    // failed save, the text is saved again on top of 4. If they differ, someone else has changed
    // the document and the conflict is passed on.
    const { title, body, version } = next
    try {
      return await rooms.saveDocument(id, title, body, version)
    } catch (error) {
      const before = failedSave.current
      // Set before the checks, so that this attempt is remembered even when the error is thrown
      // again. The comparison below needs the attempt before it, which is why `before` is read
      // first.
      failedSave.current = next
      if (!before || !isConflict(error as Error)) throw error
      const now = await rooms.document(id)
      if (now.title !== before.title || now.body !== before.body) throw error
      return rooms.saveDocument(id, title, body, now.version)
    }
  }
  const save = (next: DocumentEdit) =>
    change(async () => {
      const { title, body } = next
      const saved = await saveToRoom(next)
      setDocument(saved)
      // If the person typed during the call, keep the edit open, now based on the new version.
      const now = documentEdit(me, id).get()
      if (now && (now.title !== title || now.body !== body)) storeEdit({ ...now, version: saved.version })
      else discardEdit()
    })

  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ScrollArea label={document?.title ?? ROOM.document} className="min-h-0 flex-1">
        <div className="mx-auto flex max-w-190 flex-col gap-3 p-4">
          <div className="flex gap-2">
            <Button variant="ghost" onClick={onBack} className="mr-auto -ml-2">
              <ArrowLeftIcon size={16} />
              {ROOM.back}
            </Button>
            {edit ? (
              <>
                <Button variant="primary" onClick={() => save(edit)}>
                  {ROOM.save}
                </Button>
                <Button onClick={cancelEdit}>{ROOM.cancel}</Button>
              </>
            ) : (
              document && <Button onClick={() => setEdit(document)}>{ROOM.edit}</Button>
            )}
          </div>
          {error && (
            <div className="flex flex-wrap items-center gap-2">
              <Notice tone="failed">{error}</Notice>
              {error === ROOM.conflict && (
                <Button
                  size="sm"
                  onClick={() => {
                    // Cancelling comes first. A stored edit would keep the editor open on its old
                    // version after the reload, and the next save would conflict again. The typed
                    // text is still offered in the undo bar.
                    cancelEdit()
                    load()
                  }}
                >
                  {ROOM.reload}
                </Button>
              )}
            </div>
          )}
          {!document && !error && <LoadingState />}
          {edit ? <Editor edit={edit} onChange={storeEdit} /> : document && <Reader document={document} />}
        </div>
      </ScrollArea>
      {discarded && !edit && (
        <UndoBar
          onUndo={() => {
            storeEdit(discarded)
            setDiscarded(undefined)
          }}
        >
          {ROOM.dropped}
        </UndoBar>
      )}
    </div>
  )
}

/**
 * One speaker can be listed several times. The set shows each name once, which also keeps the
 * names unique as keys.
 */
const Reader = ({ document }: { document: RoomDocument }) => (
  <article className="flex flex-col gap-2">
    <h2 className="text-xl font-semibold">{document.title}</h2>
    <p className="text-xs text-muted-foreground">{documentLine(document)}</p>
    {document.speakers.length > 0 && (
      <p className="flex flex-wrap gap-1">
        {[...new Set(document.speakers)].map((name) => (
          <Badge key={name} tone="quiet">
            {name}
          </Badge>
        ))}
      </p>
    )}
    <hr className="my-2" />
    <ChatMarkdown text={document.body} fromStart />
  </article>
)

/**
 * Defined outside the component so that the ref stays the same function. React calls a new ref
 * function after each render, which would pull the focus into the body while the person types the
 * title.
 */
const focus = (field: HTMLTextAreaElement | null) => field?.focus()

/**
 * Keeps no state of its own. Each change passes on a copy of the whole edit, so the version on
 * which it is based stays with the text.
 */
const Editor = ({ edit, onChange }: { edit: DocumentEdit; onChange: (edit: DocumentEdit) => void }) => (
  <>
    <Labelled label={ROOM.documentTitle}>
      <input
        value={edit.title}
        onChange={(event) => onChange({ ...edit, title: event.target.value })}
        className={fieldClass()}
      />
    </Labelled>
    <Labelled label={ROOM.documentBody}>
      <textarea
        ref={focus}
        rows={24}
        value={edit.body}
        onChange={(event) => onChange({ ...edit, body: event.target.value })}
        className={fieldClass('font-mono')}
      />
    </Labelled>
  </>
)
