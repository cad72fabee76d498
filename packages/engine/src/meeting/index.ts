export { meetingModels, SPEECH_MODELS } from './models/catalog'
export { STT_PACKAGES } from './stt/stt-env'
