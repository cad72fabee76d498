export type { MeetingWorld } from './meeting-world'
export { meetingModels, SPEECH_MODELS } from './models/catalog'
export { STT_PACKAGES } from './stt/stt-env'
