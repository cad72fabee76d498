/*
 * Holds the wording of the meeting settings and the small functions that turn engine values into
 * text: model ids into names, model states into badge labels, byte counts into sizes and
 * timestamps into Korean dates.
 */
import { type AudioRetention, type MeetingModelView, STT_ENV_ID } from '@pelmoria/contract'

export const MEETING_SETTINGS_COPY = {
  title: '회의',
  lead: '회의 녹음과 목소리는 이 PC 안에서만 다뤄요.',
} as const

export const MODELS_COPY = {
  title: '모델',
  lead: '모델은 저절로 받지 않아요 — 여기서 내려받기를 누르거나 회의 앱을 설치할 때만 받아요. 회의록과 실시간 받아쓰기는 모두 받아 둔 뒤에 돼요.',
  download: '내려받기',
  failed: (why: string) => `모델을 내려받지 못했어요 · ${why}`,
} as const

const TRANSCRIBES = '말을 글로 바꿔요'

/** The first match wins. */
const MODEL_NAMES = [
  { id: /segmentation/, name: '화자 구간 모델', purpose: '누가 언제 말했는지 나눠요', order: 0 },
  { id: /whisper/, name: '받아쓰기 모델 (Whisper large-v3-turbo)', purpose: TRANSCRIBES, order: 1 },
  {
    id: /^meeting-stt-env$/,
    name: '받아쓰기 실행 환경 (Python)',
    purpose: '받아쓰기 모델을 이 PC에서 돌려요',
    order: 2,
  },
  { id: /sense-?voice/, name: '받아쓰기 모델 (SenseVoice)', purpose: TRANSCRIBES, order: 1 },
  { id: /embedding/, name: '목소리 특징 모델', purpose: '목소리를 구분하고 아는 사람을 알아봐요', order: 3 },
]

/** The name, the purpose and the position in the list. Unknown models come last. */
export const modelName = (id: string): { name: string; purpose?: string; order: number } =>
  MODEL_NAMES.find((known) => known.id.test(id)) ?? { name: id, order: 4 }

/**
 * The checks run in order: a running download comes first, then the Python environment gets its
 * own "installed" wording, then the models get theirs. A state other than 'downloading' or 'ready'
 * reads as not there yet.
 */
export const modelStateText = ({ id, state, pct }: MeetingModelView): string => {
  // A null `pct` means there is no percentage to show, so the text speaks of installing instead. 0
  // is a real value and gives 0%; 41.6 gives 42%.
  if (state === 'downloading') return pct === null ? '설치하는 중' : `받는 중 ${Math.round(pct)}%`
  if (id === STT_ENV_ID) return state === 'ready' ? '설치됨' : '아직 설치 안 했어요'
  return state === 'ready' ? '받아 둠' : '아직 안 받았어요'
}

/**
 * Decimal megabytes without a fraction: 1,624,000,000 bytes give 1624 MB, and less than 500,000
 * bytes give 0 MB.
 */
export const megabytes = (bytes: number): string => `${Math.round(bytes / 1e6)} MB`

/**
 * Changes to gigabytes from 1e9 bytes on: 850,000,000 gives 850 MB and 1,540,000,000 gives 1.5 GB.
 */
const formatStorageSize = (bytes: number): string =>
  bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : megabytes(bytes)

export const PROFILES_COPY = {
  title: '목소리 프로필',
  lead: '회의에서 이름을 붙인 목소리예요. 이 PC에만 저장되고, 여기서 지우면 목소리 정보도 사라져요.',
  empty: '아직 없어요. 회의록 위의 [이름 붙이기]로 만들어요.',
  columns: ['이름', '나', '회의 수', '마지막 회의'],
  me: '나',
  setMe: '나로 지정',
  // Tests for null and not for a falsy value, so a timestamp of 0 would still be formatted as a
  // date.
  lastSeen: (at: number | null) => (at === null ? '—' : new Date(at).toLocaleDateString('ko-KR')),
  rename: '이름 바꾸기',
  merge: '합치기',
  mergeInto: (name: string) => `${name}에 합치기`,
  delete: '지우기',
  // The order of the names matters: the first one disappears into the second. The caller adds
  // `run` to make it a complete question.
  mergeQuestion: (dropped: string, kept: string) => ({
    text: '두 목소리를 합칠까요?',
    detail: `‘${dropped}’ 목소리가 ‘${kept}’ 이름으로 합쳐져요. 합친 뒤에는 되돌릴 수 없어요.`,
    answer: '합치기',
  }),
  deleteQuestion: (name: string) => ({
    text: '이 목소리를 지울까요?',
    detail: `‘${name}’ 이름과 목소리 정보가 이 PC에서 사라져요. 이미 만든 회의록의 글자는 그대로예요.`,
    answer: '지우기',
  }),
} as const

/**
 * `Record` makes the compiler demand a label for each `AudioRetention`, so a new value in the
 * contract does not build until it has one here.
 */
export const RETENTION: Record<AudioRetention, string> = {
  never: '안 함 (기본)',
  'after-minutes': '회의록을 만든 뒤',
  'after-30-days': '30일 뒤',
}

export const STORAGE_COPY = {
  title: '저장',
  folder: '녹음 폴더 (이 PC에만 있어요)',
  openFolder: '폴더 열기',
  used: (bytes: number) => `지금 ${formatStorageSize(bytes)} 쓰고 있어요`,
  retention: '녹음 원본 자동 삭제',
  retentionNote: '원본이 있어야 나중에 더 좋은 모델로 다시 처리할 수 있어요.',
  deleteAll: '회의 녹음 전부 지우기',
  deleteQuestion: {
    text: '회의 녹음을 전부 지울까요?',
    detail:
      '이 PC에 있는 모든 회의 녹음 파일이 사라지고, 다시 처리할 수 없어요. 타모 폴더(~/pelmoria/회의록)에 만든 회의록 파일은 그대로 남아요. 회의는 모두 목록에서 없어지고, 메모와 실시간 받아쓰기, 회의 도우미의 답도 함께 사라져요.',
    answer: '전부 지우기',
  },
} as const
