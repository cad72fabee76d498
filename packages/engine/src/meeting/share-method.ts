/*
 * Publishes a meeting's minutes as a document in a room. The handler looks the meeting up through
 * the existing list and minutes handlers, then passes the markdown to the room server, so each
 * check before that call ends the request with nothing shared.
 */
import {
  type MeetingMethods,
  type MeetingShareMethods,
  SIGN_IN_FIRST,
  sharedMinutes,
} from '@pelmoria/contract'
import type { Handlers, Log } from '../core'
import type { RoomServer } from '../rooms'
import { meetingError } from './meeting-error'

const NO_SUCH_MEETING = '회의를 찾을 수 없어요'

export const shareMethod = (
  meetings: Handlers<Pick<MeetingMethods, 'meeting.list' | 'meeting.minutes'>>,
  server: Pick<RoomServer, 'me' | 'shareDocument'> | undefined,
  log: Log,
): Handlers<MeetingShareMethods> => ({
  'meeting.share': async ({ id, roomId, madeAnew }) => {
    if (!server?.me()) throw new Error(SIGN_IN_FIRST)
    const meeting = (await meetings['meeting.list']({})).meetings.find((one) => one.id === id)
    if (!meeting) throw new Error(NO_SUCH_MEETING)
    const { markdown, fileGone } = await meetings['meeting.minutes']({ id })
    // A missing or false `madeAnew` is refused here; the caller must send `true` to go on.
    if (fileGone && madeAnew !== true) throw meetingError('meeting_minutes_gone')
    const { id: documentId } = await server.shareDocument({
      roomId,
      ...sharedMinutes(markdown, meeting),
      body: markdown,
      kind: 'minutes',
    })
    log('meeting.shared', null, { id, roomId, documentId })
    return { documentId }
  },
})
