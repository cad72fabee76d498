import type { MeetingStatus, MeetingView } from '@pelmoria/contract'
import { classes, rovingList } from '../../kit'
import { MEETING_COPY, minutesText, STATUS_TEXT } from '../texts'

const STATUS_TONE: Record<MeetingStatus, string> = {
  recording: 'text-danger',
  recorded: 'text-muted-foreground',
  processing: 'text-info',
  done: 'text-muted-foreground',
  failed: 'text-danger',
}

/** The number of speakers, to be spread into a list of details. Empty for a meeting without speakers. */
export const headcount = ({ speakers }: MeetingView): string[] =>
  speakers.length > 0 ? [MEETING_COPY.people(speakers.length)] : []

type Props = { meetings: MeetingView[]; empty: string; selectedId?: string; onSelect: (id: string) => void }

export const MeetingList = ({ meetings, empty, selectedId, onSelect }: Props) =>
  meetings.length === 0 ? (
    <p className="px-4 pt-1 pb-4 text-sm text-muted-foreground">{empty}</p>
  ) : (
    <div ref={rovingList} className="max-h-56 min-h-0 overflow-y-auto px-2 pb-2 @2xl:max-h-none">
      {meetings.map((meeting) => (
        <button
          key={meeting.id}
          type="button"
          aria-current={meeting.id === selectedId || undefined}
          onClick={() => onSelect(meeting.id)}
          className="block w-full rounded-lg px-2.5 py-2 text-left transition-colors [contain-intrinsic-size:auto_36px] [content-visibility:auto] hover:bg-muted focus-visible:-outline-offset-2 aria-[current]:bg-selected"
        >
          <span className="line-clamp-2 text-sm font-medium wrap-anywhere">{meeting.title}</span>
          <span className={classes('block text-xs', STATUS_TONE[meeting.status])}>
            {[minutesText(meeting.durationSec), ...headcount(meeting), STATUS_TEXT[meeting.status]].join(
              ' · ',
            )}
          </span>
        </button>
      ))}
    </div>
  )
