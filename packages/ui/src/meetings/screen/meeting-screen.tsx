import type { EngineClient, MeetingView } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef } from 'react'
import { EmptyState, PageHead, ScrollArea } from '../../kit'
import type { ScreenProps } from '../../routes/screen'
import { isCapturing } from '../recorder/derived'
import { isOwner } from '../recorder/owners'
import { recorderStore, useMeetingRecorderStore } from '../recorder/store'
import { MEETING_COPY, PROJECT_COPY } from '../texts'
import { MeetingDetail } from './meeting-detail'
import { MeetingList } from './meeting-list'
import { MeetingNotes } from './meeting-notes'
import { MeetingModelsNotice } from './models-notice'
import { inFilter, ProjectFilter, useProjectFilter } from './project-filter'
import { RecordControls } from './record-controls'
import { useMeetings } from './use-meetings'

type Props = Pick<ScreenProps, 'client' | 'shell' | 'rooms' | 'projects'> & {
  remote: boolean
  selectedId?: string
  onSelect: (id: string) => void
}

/** The list, the selected meeting and its notes: side by side where there is room, else one below the other. */
export const MeetingScreen = ({ remote, selectedId, onSelect, ...host }: Props) => {
  const { client, shell, projects } = host
  const { meetings, loaded, set } = useMeetings(client)
  const selected = meetings.find(({ id }) => id === selectedId)
  const recordingId = useOwnRecording(client, onSelect)
  const { offered, filter, setFilter, projectId } = useProjectFilter(projects, meetings)
  const empty = meetings.length === 0 ? MEETING_COPY.empty : PROJECT_COPY.empty
  return (
    <>
      <div className="border-b px-6 py-4">
        <PageHead title={MEETING_COPY.title} lead={MEETING_COPY.lead} />
      </div>
      <MeetingModelsNotice client={client} remote={remote} />
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto @2xl:flex-row @2xl:overflow-hidden">
        <section
          aria-label={MEETING_COPY.list}
          className="flex shrink-0 flex-col border-b @2xl:w-64 @2xl:border-r @2xl:border-b-0"
        >
          <div className="flex flex-col gap-3 p-3">
            <RecordControls client={client} shell={shell} remote={remote} projectId={projectId} />
            {offered && <ProjectFilter projects={projects} filter={filter} onChange={setFilter} />}
          </div>
          {loaded && (
            <MeetingList
              meetings={meetings.filter((meeting) => inFilter(meeting, filter))}
              {...{ empty, selectedId, onSelect }}
            />
          )}
        </section>
        <div
          key={selected?.id}
          className="flex min-w-0 flex-1 flex-col @2xl:overflow-y-auto @4xl:flex-row @4xl:overflow-hidden"
        >
          <ScrollArea
            label={MEETING_COPY.minutes}
            className="flex min-w-0 shrink-0 grow flex-col @4xl:shrink @4xl:basis-0"
          >
            {selected ? (
              <MeetingDetail {...host} meeting={selected} onChange={set} />
            ) : (
              <EmptyState>{MEETING_COPY.pickOne}</EmptyState>
            )}
          </ScrollArea>
          <MeetingNotes
            client={client}
            meeting={selected}
            clock={noteClock(selected, recordingId)}
            onChange={set}
          />
        </div>
      </div>
    </>
  )
}

/**
 * The id of the meeting that this page records for the screen's PC. Calls `onBegin` when a recording begins while the
 * screen is visible. The window keeps the screens of several PCs mounted, and the hidden ones must not leave their
 * meeting.
 */
const useOwnRecording = (client: EngineClient, onBegin: (id: string) => void) => {
  const id = useMeetingRecorderStore((state) =>
    isCapturing(state) && state.meetingId && isOwner(state.meetingId, client) ? state.meetingId : null,
  )
  const seen = useRef(id)
  const begun = useEffectEvent(onBegin)
  useEffect(() => {
    if (id && id !== seen.current) begun(id)
    seen.current = id
  }, [id])
  return id
}

/** Returns a function that gives the current second of a running recording. */
const noteClock = (meeting: MeetingView | undefined, recordingId: string | null) => {
  if (meeting?.id === recordingId) return () => recorderStore.state().capturedSec
  if (meeting?.status === 'recording' && meeting.source === 'mic')
    return () => Math.max(0, (Date.now() - meeting.startedAt) / 1000)
  return undefined
}
