// Turns the error codes of the engine's meeting methods into texts for the person.
import { PC_ONLY_ERROR } from '@pelmoria/contract'
import { isLinkDown } from '../client/link-down'

const MIC_DENIED_TEXT = '마이크를 쓸 수 없어요 — 시스템 설정에서 pelmoria의 마이크 접근을 켜 주세요'
export const CANCELLED_TEXT = '회의록 만들기를 취소했어요'
export const RECONNECT_FAILED_TEXT = '마이크를 다시 연결하지 못했어요'
export const PC_TOO_OLD_TO_RECORD = '이 PC의 pelmoria를 최신 버전으로 업데이트하면 여기서도 녹음할 수 있어요'
const BROWSER_MIC_DENIED = '마이크를 쓸 수 없어요 — 브라우저 주소창의 사이트 설정에서 마이크를 허용해 주세요'
const DEVICE_LOST_TEXT = 'PC와 연결이 끊겨 녹음을 멈췄어요'

const TEXT = new Map(
  Object.entries({
    meeting_microphone_denied: MIC_DENIED_TEXT,
    meeting_already_recording: '이미 녹음 중인 회의가 있어요',
    meeting_recording_at_pc: 'PC에서 녹음하고 있는 회의예요 — PC에서 멈춰 주세요',
    meeting_not_recording: '녹음 중인 회의가 없어요',
    meeting_still_recording: '아직 녹음 중이에요',
    meeting_disk_write_failed: '녹음 파일을 저장하지 못했어요 — 저장 공간을 확인해 주세요',
    meeting_models_missing: '받아쓰기 모델이 아직 없어요 — 설정 › 회의에서 모델을 받은 뒤 다시 시도해 주세요',
    meeting_app_not_installed: '회의 앱을 설치하지 않았어요 — 앱 화면에서 설치해 주세요',
    meeting_audio_missing: '녹음 파일이 없어요',
    meeting_process_cancelled: CANCELLED_TEXT,
    meeting_worker_missing: '회의록을 만드는 프로그램을 찾지 못했어요 — 앱을 다시 설치해 주세요',
    meeting_already_processing: '이미 회의록을 만드는 중이에요',
    meeting_busy: '녹음이나 회의록 만들기가 끝난 뒤에 할 수 있어요',
    meeting_not_processed: '아직 회의록을 만들지 않았어요',
    meeting_not_found: '회의를 찾을 수 없어요',
    meeting_minutes_gone: '회의록 파일을 옮겼거나 지웠어요 · 회의 화면에서 다시 올려 주세요',
    meeting_notes_full: '메모는 회의 하나에 500개까지 남길 수 있어요',
    invalid_meeting_note: '메모는 1~2000자로 써 주세요',
    meeting_wav_invalid: '녹음 파일을 읽지 못했어요',
    voice_profiles_not_loaded: '목소리 프로필을 읽지 못했어요 — 잠시 뒤에 다시 해 주세요',
    // Errors of the room server when a meeting is shared.
    not_member: '들어가 있지 않은 방에는 올릴 수 없어요',
  }),
)

const BRIDGE_WRAPPER = /^Error invoking remote method '[^']*': (\w*Error: )?/

export const meetingErrorCode = (error: unknown): string =>
  (error instanceof Error ? error.message : String(error)).replace(BRIDGE_WRAPPER, '')

const meetingErrorText = (code: string): string => {
  const text = TEXT.get(code)
  if (text) return text
  if (code.startsWith('meeting_worker_exited')) return '처리하던 중에 멈췄어요'
  if (code.startsWith('whisper_exited')) {
    return '받아쓰기가 중간에 멈췄어요 — 다시 해 보고, 또 멈추면 설정 › 회의에서 받아쓰기 환경을 확인해 주세요'
  }
  return code.startsWith('invalid_') ? `요청이 올바르지 않아요 (${code})` : code
}

/** The text of a failed call. */
export const errorText = (error: unknown): string => meetingErrorText(meetingErrorCode(error))

export const modelsNotReady = (code: string | null | undefined): boolean => code === 'meeting_models_missing'

export const notMadeText = (code: string | null | undefined): string =>
  `회의록을 만들지 못했어요${code ? ` — ${meetingErrorText(code)}` : ''}`

/** Missing models are not reported as a failure of the meeting: the person only has to install them. */
export const failedText = (code: string): string =>
  modelsNotReady(code) ? meetingErrorText(code) : notMadeText(code)

/**
 * The engine writes its messages for the person in Korean. Error codes and the operating system's own messages, which
 * would not help the person, are replaced by `otherwise`.
 */
export const messageOr = (message: string, otherwise: string): string =>
  /[가-힣]/.test(message) ? message : otherwise

export const notDeletedText = (error: unknown): string =>
  messageOr(errorText(error), '녹음을 지우지 못했어요 — 녹음을 연 프로그램이 있으면 닫고 다시 해 주세요')

const fieldsOf = (error: unknown) => (error ?? {}) as { code?: unknown; name?: unknown }

export const isPcOnly = (error: unknown): boolean =>
  fieldsOf(error).code === 'pc_only' || meetingErrorCode(error) === PC_ONLY_ERROR

export const startFailureText = (error: unknown, onPairedDevice: boolean): string => {
  const code = meetingErrorCode(error)
  const { name } = fieldsOf(error)
  if (code === 'meeting_already_recording' || code === 'meeting_microphone_denied')
    return meetingErrorText(code)
  if (isPcOnly(error)) return onPairedDevice ? PC_TOO_OLD_TO_RECORD : PC_ONLY_ERROR
  if (onPairedDevice && isLinkDown(error)) return 'PC에 연결하지 못했어요 — 연결된 뒤에 다시 눌러 주세요'
  if (name === 'NotAllowedError' || name === 'SecurityError')
    return onPairedDevice ? BROWSER_MIC_DENIED : MIC_DENIED_TEXT
  if (name === 'NotFoundError' || name === 'DevicesNotFoundError') {
    return '마이크를 찾을 수 없어요 — 마이크를 연결해 주세요'
  }
  return messageOr(code, '녹음을 시작하지 못했어요 — 마이크를 확인해 주세요')
}

/** Why a recording ended early. `error` comes from a failed send or from the meeting's record. */
export const stoppedEarlyText = (error: unknown): string => {
  const code = meetingErrorCode(error)
  if (isLinkDown(error) || code === 'meeting_device_lost') return DEVICE_LOST_TEXT
  return /ENOSPC|space|meeting_disk_write_failed/i.test(code)
    ? '저장 공간이 부족해 녹음을 멈췄어요'
    : '녹음 파일을 저장하지 못해 녹음을 멈췄어요'
}
