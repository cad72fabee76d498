/*
 * Puts a whole room together: messages, composer, documents, side column and the questions asked
 * before deleting or leaving. `useRoom` supplies the data and the live connection, and this
 * component turns them into the callbacks that the message list receives as one memoised `viewer`.
 * Problems and results end up in one `note` above the messages, where a new one replaces the last.
 * The compact form shows the same body without header and column.
 */
import { type DesktopShell, decideParams, type EngineClient, type Room } from '@pelmoria/contract'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { FeatureGuide } from '../../guide/feature-guide'
import { Confirm, classes, Notice, type Question, surfaceClass } from '../../kit'
import type { RoomsApi } from '../client/rooms-api'
import { RoomComposer } from '../composer/room-composer'
import { RoomFileContext } from '../messages/message-files'
import { RoomImageContext } from '../messages/message-images'
import { RoomMessages, type Viewer } from '../messages/room-messages'
import { roomTitle } from '../state/labels'
import { messageDraft } from '../state/unfinished'
import { usePresence, useTyping } from '../state/use-live'
import { useLocalApprovals } from '../state/use-local-approvals'
import { useRoom } from '../state/use-room'
import { ROOM } from '../texts'
import { DocumentView } from './document-view'
import { RoomHeader } from './room-header'
import { RoomInfo } from './room-info'
import { RoomStream } from './room-stream'
import { sendToRoom } from './send-to-room'
import { useReadMark } from './use-read-mark'

type Props = {
  rooms: RoomsApi
  room: Room
  me: string | null
  /** The engine whose approvals can be decided here. */
  engine: EngineClient | null
  shell?: DesktopShell
  onLeft: () => void
  /** Called when a document starts or stops covering the messages. */
  onCovered: (covered: boolean) => void
  /** For the floating chat: no header and no side column. */
  compact?: boolean
  /** Whether the composer takes the focus. */
  focused?: boolean
}

/** One team room. Give it the room's id as `key`. */
export const RoomScreen = ({
  rooms,
  room,
  me,
  engine,
  shell,
  onLeft,
  onCovered,
  compact = false,
  focused,
}: Props) => {
  const state = useRoom(rooms, room.id, me)
  const { messages, live, session, retry, remove, fileOf } = state
  const members = state.members.value
  const local = useLocalApprovals(engine, room.id)
  const typing = useTyping(live, room.id)
  const present = usePresence(
    session,
    members.map(({ userId }) => userId),
  )
  // Without a live connection it is unknown who is online, so the set is withheld instead of
  // showing an old one.
  const online = live && present
  const [documentId, setDocumentId] = useState<string | null>(null)
  // A new `room` object comes from a press on the notification of a message: close the document to show it.
  const [chosen, setChosen] = useState(room)
  // Setting state during the render makes React start over before it shows anything, so the old
  // document does not flash up. Storing the new `room` ends the repetition, as the two are then
  // equal. In the compact form a new object leaves the document open.
  if (chosen !== room && !compact) {
    setChosen(room)
    setDocumentId(null)
  }
  const covered = documentId !== null
  // The cleanup reports that nothing covers the messages any more, also when the screen is removed
  // while a document is open. A caller should pass a stable `onCovered`, since a new function runs
  // the cleanup and the effect again.
  useEffect(() => {
    onCovered(covered)
    return () => onCovered(false)
  }, [covered, onCovered])
  const [note, setNote] = useState<{ text: string; failed?: boolean }>()
  const [infoOpen, setInfoOpen] = useState(false)
  const [question, setQuestion] = useState<Question>()
  // Passes the id of the newest message, or null in an empty room, and whether the messages are in
  // view. Behind an open document they are not.
  useReadMark(rooms, room.id, messages.value.at(-1)?.id ?? null, !covered)
  // Does nothing at the start. The cleanup reports the end of typing to the old connection when it
  // is replaced or the screen closes, so that the others are not left with a typing mark.
  useEffect(() => () => live?.typing(room.id, false), [live, room.id])

  const box = useRef<HTMLTextAreaElement>(null)
  // Taken out of `messages` so that `viewer` depends on this function alone and not on the object
  // with the message list.
  const { reload } = messages
  // Needs a stable identity, because `viewer` depends on it.
  const showProblem = useCallback(
    ({ message }: { message: string }) => setNote({ text: message, failed: true }),
    [],
  )
  // A new object renders all rows again, so the dependencies should change rarely. The message
  // list is deliberately not among them.
  const viewer = useMemo((): Viewer => {
    const askToDelete = (id: string) =>
      setQuestion({
        text: ROOM.deleteConfirm,
        answer: ROOM.deleteMessage,
        run: () => remove(id).catch(showProblem),
      })
    return {
      compact,
      me,
      local,
      // The messages are reloaded once the engine has answered, so that the list reflects the
      // decision. A failed call skips the reload and rejects to the caller, unlike a failed retry
      // or delete, which is shown as a note here.
      onLocal: async (id, decision, input) => {
        const answer = await engine?.call('approval.decide', decideParams(id, decision, input))
        reload()
        return answer ?? {}
      },
      // Decides through the room instead of the engine. The empty object matches the result type
      // that `onLocal` also returns.
      onRoom: async (id, decision) => {
        await rooms.decide(id, decision)
        reload()
        return {}
      },
      // Null removes the current note, whatever it was about.
      onRefused: (message) => setNote(message === null ? undefined : { text: message, failed: true }),
      onOpenDocument: setDocumentId,
      onRetry: (id) => retry(id).catch(showProblem),
      onDelete: live ? askToDelete : undefined,
    }
  }, [rooms, engine, live, compact, me, local, reload, showProblem, retry, remove])

  // On failure `showProblem` returns undefined, so the function ends there and the problem stays
  // visible. If the link cannot be copied, the note shows the link itself, so that the person can
  // copy it by hand.
  const invite = async () => {
    const invitation = await rooms.invite(room.id).catch(showProblem)
    if (!invitation) return
    const link = rooms.inviteUrl(invitation.token)
    setNote({ text: (await copy(link)) ? ROOM.inviteCopied : link })
  }
  // Undefined removes the invite button. This applies to the compact form, to direct messages and
  // to rooms with a repo.
  const onInvite = compact || room.dm || room.repo ? undefined : invite

  const screen = useRef<HTMLElement>(null)
  // The failure handler is the second argument of `then`, so it handles a failed `leave` but not
  // an error thrown by `onLeft`.
  const askToLeave = () =>
    setQuestion({
      text: ROOM.leaveConfirm(roomTitle(room)),
      answer: ROOM.leave,
      // If the person has left this screen meanwhile, do not navigate.
      run: () => rooms.leave(room.id).then(() => screen.current && onLeft(), showProblem),
    })
  // The address is handed over through a callback. The desktop shell opens it outside the app, and
  // a browser opens it in a new tab.
  const download = useCallback(
    (messageId: string, index: number) =>
      fileOf(messageId, index, (url) =>
        shell ? shell.openExternal(url) : window.open(url, '_blank', 'noreferrer'),
      ),
    [fileOf, shell],
  )

  // Shared by both forms, so it must not rely on the header or the side column being there.
  const body = (
    <>
      <div className="relative">
        <FeatureGuide feature="rooms" solid={compact} />
      </div>
      {note && (
        <Notice
          tone={note.failed ? 'failed' : 'quiet'}
          className={classes(
            'wrap-anywhere',
            compact ? 'mx-3 mt-2 rounded-xl bg-muted px-3 py-2' : 'border-b px-4 py-2',
          )}
        >
          {note.text}
        </Notice>
      )}
      {documentId && (
        <DocumentView
          key={documentId}
          rooms={rooms}
          me={me}
          id={documentId}
          onBack={() => setDocumentId(null)}
        />
      )}
      {/* Stays mounted behind a document, so that the typed text is kept. */}
      <div className={documentId ? 'hidden' : 'contents'}>
        <RoomStream
          messages={messages}
          left={state.left}
          compact={compact}
          onInvite={onInvite}
          onSend={sendToRoom(rooms, room.id, state)}
          composer={(onSend) => (
            <RoomComposer
              ref={box}
              draft={messageDraft(rooms, me, room.id)}
              onSend={onSend}
              compact={compact}
              focused={focused && !documentId}
              typing={typing.map(
                (id) => members.find(({ userId }) => userId === id)?.name ?? ROOM.unknownPerson,
              )}
              onTyping={live ? (on) => live.typing(room.id, on) : undefined}
              canAttach={live?.directText() === true}
              canFiles={live?.files() === true}
            />
          )}
        >
          <RoomImageContext value={state.imageOf}>
            <RoomFileContext value={live && download}>
              <RoomMessages messages={messages.value} viewer={viewer} />
            </RoomFileContext>
          </RoomImageContext>
        </RoomStream>
      </div>
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </>
  )
  // Stands after all hooks, since React needs the same hooks in the same order in each render.
  if (compact) return body

  return (
    <div className="@container relative flex min-w-0 flex-1 gap-2">
      <section
        ref={screen}
        aria-label={roomTitle(room)}
        className={surfaceClass('flex min-w-0 flex-1 flex-col overflow-hidden')}
      >
        <RoomHeader
          room={room}
          me={me}
          members={members}
          online={online}
          onInvite={onInvite}
          onLeave={askToLeave}
          info={{ open: infoOpen, toggle: () => setInfoOpen(!infoOpen) }}
        />
        {body}
      </section>
      <RoomInfo
        members={members}
        project={Boolean(room.repo)}
        online={online}
        documents={state.documents.value}
        opened={infoOpen}
        openDocument={documentId}
        onOpenDocument={(id) => {
          // Closes the column too, because in a narrow window it would lie over the document just
          // opened.
          setDocumentId(id)
          setInfoOpen(false)
        }}
      />
    </div>
  )
}

/** Returns whether the text was copied. */
const copy = async (text: string): Promise<boolean> => {
  // Browsers may refuse access to the clipboard, and outside a secure context
  // `navigator.clipboard` is undefined. Both cases end in the `catch`, so the caller gets false
  // and no exception.
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}
