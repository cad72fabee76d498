import type { MeetingMethods, MeetingShareMethods } from '@pelmoria/contract'
import type { Area } from '../area'
import type { Handlers } from '../core'

const notYet = (): never => {
  throw new Error('이 버전에서는 아직 쓸 수 없어요')
}

const methods: Handlers<MeetingMethods & MeetingShareMethods> = {
  'meeting.start': notYet,
  'meeting.appendAudio': notYet,
  'meeting.noteCaptureGap': notYet,
  'meeting.stop': notYet,
  'meeting.addNote': notYet,
  'meeting.removeNote': notYet,
  'meeting.setProject': notYet,
  'meeting.process': notYet,
  'meeting.cancel': notYet,
  'meeting.deleteAudio': notYet,
  'meeting.delete': notYet,
  'meeting.deleteAll': notYet,
  'meeting.list': notYet,
  'meeting.live': notYet,
  'meeting.ask': notYet,
  'meeting.minutes': notYet,
  'meeting.nameSpeaker': notYet,
  'meeting.confirmSpeakers': notYet,
  'meeting.models': notYet,
  'meeting.downloadModels': notYet,
  'meeting.profiles': notYet,
  'meeting.profiles.rename': notYet,
  'meeting.profiles.merge': notYet,
  'meeting.profiles.delete': notYet,
  'meeting.profiles.setMe': notYet,
  'meeting.settings': notYet,
  'meeting.setSettings': notYet,
  'meeting.share': notYet,
}

export const meetingsArea = () => ({ methods: [methods] }) satisfies Area
