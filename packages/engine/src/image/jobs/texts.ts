/*
 * Korean texts that the person reads while a video or sound is being made, and the name for a mix
 * of clip kinds. The waiting code passes the kind, the age of the job and perhaps a provider's
 * note, and gets a finished line back. Some failure texts also tell whether running again
 * continues the same job or starts a new one.
 */
import type { ClipKind } from '../flow/model-adapter'

const NAME: Record<ClipKind, string> = { video: '영상', audio: '소리' }
/** The name with the particle of a subject. */
const SUBJECT: Record<ClipKind, string> = { video: '영상이', audio: '소리가' }

/** What to call clips of these kinds together. */
export const clipsName = (kinds: readonly ClipKind[]): string => {
  if (!kinds.includes('audio')) return NAME.video
  return kinds.includes('video') ? `${NAME.video}·${NAME.audio}` : NAME.audio
}

export const JOB_COPY = {
  waiting: (kind: ClipKind, sinceMs: number, note?: string): string => {
    // Whole minutes are counted, so 59,999 ms still reads as just sent and 90,000 ms as minute 1.
    const minutes = Math.floor(sinceMs / 60_000)
    return `${NAME[kind]} 만드는 중 · ${minutes < 1 ? '방금 보냄' : `${minutes}분째`}${note ? ` · ${note}` : ''}`
  },
  downloading: (kind: ClipKind): string => `${NAME[kind]} 받는 중`,
  late: (kind: ClipKind): string =>
    `${SUBJECT[kind]} 아직 다 만들어지지 않았어요 · 다시 실행하면 이어서 기다려요 (다시 내지 않아요)`,
  expired: (kind: ClipKind): string =>
    `${NAME[kind]} 작업이 하루가 넘어서 더 기다리지 않아요 · 모델 회사가 결과를 지웠을 수 있어요`,
  unreachable: (kind: ClipKind, why: string): string =>
    `${NAME[kind]} 작업을 확인하지 못했어요 · 다시 실행하면 이어서 기다려요 · ${why}`,
  unknown: (kind: ClipKind): string =>
    `모델 회사에 이 ${NAME[kind]} 작업이 없어요 · 다시 실행하면 새로 만들어요`,
  badUrl: '모델이 준 영상 주소를 받을 수 없어요',
  tooBig: '받은 영상이 너무 커요 (512MB까지)',
  notVideo: '받은 파일이 영상이 아니에요',
  notAudio: '받은 파일이 소리가 아니에요',
  resumed:
    '앱이 다시 켜져서 이 노드는 돌리지 않았어요 · 다시 실행해 주세요 (돈이 드는 노드라 승인 없이 돌리지 않아요)',
}
