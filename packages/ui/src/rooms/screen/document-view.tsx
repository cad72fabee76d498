import type { RoomDocument } from '@pelmoria/contract'
import { useCallback, useEffect, useState } from 'react'
import { ChatMarkdown } from '../../chat'
import { useChange } from '../../client/use-change'
import { ArrowLeftIcon, Badge, Button, fieldClass, LoadingState, Notice, ScrollArea } from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { documentLine } from '../state/labels'
import { ROOM } from '../texts'

type Copy = Pick<RoomDocument, 'title' | 'body'>
type Props = { rooms: RoomsApi; id: string; onBack: () => void }

/** A document of a room, which every member may edit. Give it the id as `key`. */
export const DocumentView = ({ rooms, id, onBack }: Props) => {
  const [document, setDocument] = useState<RoomDocument>()
  const [copy, setCopy] = useState<Copy>()
  const [error, setError] = useState<string | null>(null)
  const { change } = useChange(setError, ({ message }) =>
    message.includes('document_conflict') ? ROOM.conflict : message,
  )

  const load = useCallback(() => {
    setCopy(undefined)
    rooms.document(id).then(
      (loaded) => {
        setDocument(loaded)
        setError(null)
      },
      ({ message }: Error) => setError(message),
    )
  }, [rooms, id])
  useEffect(load, [load])

  const save = (base: RoomDocument, saved: Copy) =>
    change(async () => {
      setDocument(await rooms.saveDocument(base.id, saved.title, saved.body, base.version))
      // What was typed during the call stays open, on top of the new version.
      setCopy((now) => (now === saved ? undefined : now))
    })

  return (
    <ScrollArea label={document?.title ?? ROOM.document} className="min-h-0 flex-1">
      <div className="mx-auto flex max-w-190 flex-col gap-3 p-4">
        <div className="flex gap-2">
          <Button variant="ghost" onClick={onBack} className="mr-auto -ml-2">
            <ArrowLeftIcon size={16} />
            {ROOM.back}
          </Button>
          {document && (
            <Button
              variant={copy ? 'primary' : 'secondary'}
              onClick={() =>
                copy ? save(document, copy) : setCopy({ title: document.title, body: document.body })
              }
            >
              {copy ? ROOM.save : ROOM.edit}
            </Button>
          )}
          {copy && <Button onClick={() => setCopy(undefined)}>{ROOM.cancel}</Button>}
        </div>
        {error && (
          <div className="flex flex-wrap items-center gap-2">
            <Notice tone="failed">{error}</Notice>
            {error === ROOM.conflict && (
              <Button size="sm" onClick={load}>
                {ROOM.reload}
              </Button>
            )}
          </div>
        )}
        {!document && !error && <LoadingState />}
        {copy ? <Editor copy={copy} onChange={setCopy} /> : document && <Reader document={document} />}
      </div>
    </ScrollArea>
  )
}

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
    <ChatMarkdown text={document.body} />
  </article>
)

const Editor = ({ copy, onChange }: { copy: Copy; onChange: (copy: Copy) => void }) => (
  <>
    <label className="flex flex-col gap-1 text-xs text-muted-foreground">
      {ROOM.documentTitle}
      <input
        value={copy.title}
        onChange={(event) => onChange({ ...copy, title: event.target.value })}
        className={fieldClass()}
      />
    </label>
    <label className="flex flex-col gap-1 text-xs text-muted-foreground">
      {ROOM.documentBody}
      <textarea
        rows={24}
        value={copy.body}
        onChange={(event) => onChange({ ...copy, body: event.target.value })}
        className={fieldClass('font-mono')}
      />
    </label>
  </>
)
