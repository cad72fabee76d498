/*
 * Shows one meeting with its minutes, speakers and live part, and lets the person move it to a
 * project or share it to a room. The meeting itself belongs to the parent: a change goes to the
 * engine, and the answer returns through `onChange`. Sharing runs in steps held in local state:
 * fetch the minutes, ask first if their file is gone, then open the dialog with the fetched text.
 */
import { type MeetingView, meetingWhen } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../../client/use-change'
import { Button, Confirm, fieldClass, Notice, type Question } from '../../kit'
import { ShareToRoomDialog } from '../../rooms/entry'
import type { ScreenProps } from '../../routes/screen'
import { errorText } from '../error-texts'
import { clientFor } from '../recorder/owners'
import { MEETING_COPY, PROJECT_COPY } from '../texts'
import { headcount } from './meeting-list'
import { MeetingLive } from './meeting-live'
import { Minutes, SentMinutes } from './minutes'
import { hasProjectField, ProjectOptions } from './project-filter'
import { SpeakersBar } from './speakers-bar'

type Props = Pick<ScreenProps, 'client' | 'shell' | 'rooms' | 'projects'> & {
  meeting: MeetingView
  onChange: (meeting: MeetingView) => void
}

/** One meeting. A different meeting remounts it. */
export const MeetingDetail = (props: Props) => {
  const { client, shell, rooms, projects, meeting, onChange } = props
  const { id, minutesPath } = meeting
  // Set while the share dialog is open. `madeAnew` is present only after the person agreed to
  // share minutes whose file is gone.
  const [sharing, setSharing] = useState<{ markdown: string; madeAnew?: true }>()
  const [question, setQuestion] = useState<Question>()
  const [sharedTo, setSharedTo] = useState<string | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  const { change } = useChange(setProblem, errorText)
  // Goes to the engine that holds the meeting, which may be another than `client` when the page
  // shows several PCs.
  const moveTo = (projectId: string | null) =>
    change(async () =>
      onChange((await clientFor(id, client).call('meeting.setProject', { id, projectId })).meeting),
    )
  const chooseRoom = () =>
    change(async () => {
      const { markdown, fileGone } = await client.call('meeting.minutes', { id })
      // With the file in place the dialog opens at once. Otherwise the text waits in the
      // question's `run`, and closing the question without an answer shares nothing.
      if (!fileGone) return setSharing({ markdown })
      setQuestion({
        text: MEETING_COPY.shareAnew,
        detail: MEETING_COPY.shareAnewDetail,
        answer: MEETING_COPY.share,
        run: () => setSharing({ markdown, madeAnew: true }),
      })
    })
  // Rejects with readable text and leaves `problem` alone, since the promise goes to the dialog,
  // which lies over this page's notices.
  const share = (roomId: string) =>
    client
      .call('meeting.share', { id, roomId, madeAnew: sharing?.madeAnew })
      .catch((error) => Promise.reject(new Error(errorText(error))))
  // `room` is null when nothing was shared; an earlier "shared" notice then stays.
  const closeSharing = (room: string | null) => {
    setSharing(undefined)
    if (room) setSharedTo(room)
  }
  return (
    <article className="mx-auto flex w-full max-w-192 flex-col gap-4 p-5">
      <header className="flex flex-wrap items-start gap-2">
        <div className="min-w-0 flex-1 basis-48">
          <h2 className="text-lg font-semibold wrap-anywhere">{meeting.title}</h2>
          <p className="text-sm text-muted-foreground">
            {[meetingWhen(meeting), ...headcount(meeting)].join(' · ')}
          </p>
        </div>
        {shell && minutesPath && (
          <Button onClick={() => change(() => shell.openPath(minutesPath))}>{MEETING_COPY.open}</Button>
        )}
        {rooms && meeting.status === 'done' && <Button onClick={chooseRoom}>{MEETING_COPY.share}</Button>}
      </header>
      {projects.length > 0 && hasProjectField(meeting) && <ProjectRow {...props} onMove={moveTo} />}
      {problem && <Notice tone="failed">{problem}</Notice>}
      {sharedTo && <Notice tone="done">{MEETING_COPY.shared(sharedTo)}</Notice>}
      {meeting.speakers.length > 0 && <SpeakersBar client={client} meeting={meeting} onChange={onChange} />}
      {meeting.source === 'mic' && <MeetingLive client={clientFor(id, client)} meeting={meeting} />}
      <Minutes client={client} meeting={meeting} />
      {rooms && sharing && (
        <ShareToRoomDialog rooms={rooms} share={share} onClose={closeSharing}>
          <SentMinutes client={client} meeting={meeting} known={sharing.markdown} />
        </ShareToRoomDialog>
      )}
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </article>
  )
}

/**
 * A select holds only strings, so no project is '' in the list and null towards `onMove`. A
 * meeting may still carry the id of a project that is no longer listed. It gets an option of its
 * own, because otherwise no option would match the value and the meeting would look as if it had
 * no project.
 */
const ProjectRow = ({
  projects,
  meeting: { projectId },
  onMove,
}: Props & { onMove: (id: string | null) => void }) => (
  <div className="flex items-center gap-3 text-sm">
    <span className="shrink-0 text-muted-foreground">{PROJECT_COPY.filter}</span>
    <select
      aria-label={PROJECT_COPY.of}
      value={projectId ?? ''}
      onChange={({ target }) => onMove(target.value || null)}
      className={fieldClass('w-auto min-w-0')}
    >
      <option value="">{PROJECT_COPY.none}</option>
      <ProjectOptions projects={projects} />
      {projectId && !projects.some(({ id }) => id === projectId) && (
        <option value={projectId}>{PROJECT_COPY.gone}</option>
      )}
    </select>
  </div>
)
