/*
 * Holds the Korean wording of the meeting screens, grouped by the part that shows it. Fixed
 * sentences are plain strings, while those with a name, time, size or count are functions that
 * format their arguments. Progress text is built in steps: `processingText` joins the parts that
 * apply and leaves the wording of the current stage to `stageText`.
 */
import { formatMeetingClock, type MeetingProgress, type MeetingStatus, minutesOf } from '@pelmoria/contract'

export const minutesText = (seconds: number): string => `${minutesOf(seconds)}분`

/**
 * Uses decimal gigabytes, so 1,900,000,000 bytes read as 1.9GB.
 */
const gigabytes = (bytes: number): string => `${(bytes / 1e9).toFixed(1)}GB`

export const MEETING_COPY = {
  title: '회의',
  lead: '녹음 파일은 이 PC에만 남아요',
  list: '회의 목록',
  empty: '아직 회의가 없어요. 녹음하거나 녹음 파일을 가져오면 여기 생겨요',
  pickOne: '회의를 고르면 회의록이 보여요',
  minutes: '회의록',
  open: '열기',
  cut: '파일을 가져오다가 끊겨서 앞부분만 있어요',
  share: '방에 올리기',
  sent: '방에 올라갈 내용',
  shareAnew: '회의록 파일을 옮겼거나 지웠어요. 새로 만든 회의록을 올릴까요?',
  shareAnewDetail: '파일에서 지운 말도 다시 들어 있어요.',
  shared: (room: string) => `${room}에 올렸어요`,
  people: (count: number) => `${count}명`,
  meetingNotInstalled:
    '회의 앱을 설치하면 녹음하고 회의록을 만들 수 있어요. 받아쓰기 환경과 모델(약 1.9GB)은 설치할 때 받아요.',
  openApps: '앱 화면 열기',
} as const

/**
 * The `Record` type makes a new meeting status a type error until it has a text here and in
 * `WAITING_TEXT`.
 */
export const STATUS_TEXT: Record<MeetingStatus, string> = {
  recording: '녹음 중',
  recorded: '회의록 전',
  processing: '만드는 중',
  done: '회의록 있음',
  failed: '만들지 못함',
}

/** Shown in place of the minutes until they exist. */
export const WAITING_TEXT: Record<MeetingStatus, string> = {
  recording: '녹음 중이에요',
  recorded: '아직 회의록을 만들지 않았어요',
  processing: '회의록을 만드는 중이에요',
  done: '',
  failed: '회의록을 만들지 못했어요',
}

export const PROJECT_COPY = {
  filter: '프로젝트',
  all: '모든 프로젝트',
  none: '프로젝트 없음',
  of: '이 회의의 프로젝트',
  gone: '(없어진 프로젝트)',
  empty: '이 프로젝트에는 아직 회의가 없어요',
} as const

export const CONTROLS_COPY = {
  record: '회의 녹음',
  import: '녹음 파일 가져오기',
  remote: '이 기기의 마이크로 녹음해요. 녹음과 회의록은 PC에 저장돼요. 녹음하는 동안 이 화면을 열어 두세요.',
  busy: { recording: '녹음 중인 회의가 있어요', processing: '회의록을 만드는 중이에요' },
} as const

export const MEET_COPY = {
  box: '오른쪽 브라우저의 Google Meet 소리도 녹음',
  consent: '참석자에게 녹음한다고 알려 주세요',
  on: 'Google Meet 소리와 마이크를 함께 녹음 중이에요',
  missing: '열린 Meet 탭이 없어 마이크만 녹음해요',
  lost: 'Meet 탭 소리가 끊겼어요 — 마이크만 녹음 중이에요',
} as const

/**
 * The limits are written into the sentences, so changing a limit elsewhere does not change what is
 * said here.
 */
export const IMPORT_REFUSAL = {
  'too-large': '500 MB가 넘는 파일은 가져올 수 없어요',
  'too-long': '2시간이 넘는 녹음은 가져올 수 없어요',
  undecodable: '이 파일은 소리를 읽지 못했어요',
} as const

/**
 * Takes a fraction from 0 to 1. Rounding means that 0.996 already shows 100%, before the work is
 * complete.
 */
const percent = (fraction: number) => `${Math.round(fraction * 100)}%`

const stageText = ({ stage, done, total }: MeetingProgress): string => {
  // This stage shows a count, such as 2/5, where the other stages show a percentage.
  if (stage === 'embed') return `목소리 확인하는 중 ${done}/${total}`
  // A total of 0 would make the division NaN, so it counts as 0%. Any stage other than `stt` gets
  // the speaker-splitting text here.
  return `${stage === 'stt' ? '받아쓰는 중' : '화자 나누는 중'} ${percent(total ? done / total : 0)}`
}

/**
 * Parts that do not apply are false, undefined or 0, and the filter drops them before joining. An
 * estimate of 61 seconds rounds up to 2 minutes, so a positive estimate never reads as 0 minutes.
 * Without progress the text says that work is being prepared.
 */
export const processingText = ({ progress, capped }: { progress?: MeetingProgress; capped: boolean }) =>
  [
    capped && '2시간이 되어 녹음을 멈췄어요',
    `회의록 만드는 중 — ${progress ? stageText(progress) : '준비하는 중'}`,
    progress?.etaSec && `약 ${Math.ceil(progress.etaSec / 60)}분`,
  ]
    .filter(Boolean)
    .join(' · ')

export const BAR_COPY = {
  recording: (seconds: number) => `● 녹음 중 · ${formatMeetingClock(seconds)}`,
  source: '이 PC 마이크 · 녹음 파일은 이 PC에만 남아요',
  notes: '메모',
  stop: '멈추기',
  lost: '마이크가 끊겼어요',
  reconnect: '다시 연결',
  closing: '녹음을 마무리하는 중이에요',
  retry: '다시 시도',
  importing: (name: string, fraction: number) => `파일 읽는 중 — ${name} ${percent(fraction)}`,
  cancel: '취소',
  processAgain: '다시 처리',
  done: '회의록이 생겼어요',
  close: '닫기',
  // Only a null note gets the general sentence. An empty string would be kept, because `??` does
  // not replace it.
  leftover: (note: string | null, seconds: number) =>
    `${note ?? '끝나지 못한 녹음이 있어요'} (${formatMeetingClock(seconds)})`,
  makeMinutes: '회의록 만들기',
  delete: '녹음 지우기',
  // Returns the question without its `run`, so the caller has to add the action that deletes.
  deleteQuestion: (title: string) => ({
    text: '이 녹음을 지울까요?',
    detail: `${title} — 이 PC에 있는 녹음 파일이 사라지고, 다시 처리할 수 없어요. 메모와 실시간 받아쓰기, 회의 도우미의 답도 함께 사라져요.`,
    answer: '지우기',
  }),
} as const

export const MEET_MIC_COPY = {
  label: 'Google Meet이 마이크를 쓰는 중일 수 있어요',
  open: '그 대화로 가기',
  zun: '타모',
  unknown: '대화',
} as const

export const MODELS_NOTICE = {
  label: '받아쓰기 모델',
  // `bytes` is the download size, shown with one decimal.
  missing: (bytes: number) =>
    `받아쓰기 모델과 실행 환경(약 ${gigabytes(bytes)})을 아직 안 받았어요 — 받기 전에는 녹음만 되고, 회의록과 실시간 받아쓰기는 받은 뒤에 돼요`,
  downloading: '받아쓰기 모델을 받는 중이에요 — 설정 › 회의에서 진행을 볼 수 있어요',
  download: '내려받기',
  atPc: '이 PC 앱의 설정 › 회의에서 받아 주세요',
} as const

export const LIVE_COPY = {
  copilot: '회의 도우미',
  transcript: '실시간 받아쓰기',
  listening: '● 듣는 중',
  placeholder: '회의에 대해 물어보세요 — 예: 방금 정한 마감일이 언제였지?',
  ask: '묻기',
  answering: '답을 찾는 중이에요…',
  noAsks: '회의 중에 나온 이야기나 이 프로젝트에 대해 물어보면, 지금까지 받아쓴 내용을 보고 답해요',
  noLines: '말소리가 들리면 여기에 받아써요',
  // `at` is a position in the recording in seconds, not a time of day.
  upTo: (at: number) => `${formatMeetingClock(at)}까지 들은 내용으로 답했어요`,
  older: 'PC 앱을 업데이트하면 녹음하면서 받아쓰고 물어볼 수 있어요',
  failed: '질문을 보내지 못했어요 — 다시 해 주세요',
  state: {
    off: null,
    live: null,
    models: '회의 모델을 받으면 녹음하면서 받아써요 — 설정 › 회의에서 받을 수 있어요',
    unavailable: '이 PC에서는 실시간 받아쓰기를 할 수 없어요 — 녹음은 계속돼요',
    behind: '받아쓰기가 밀려 일부를 건너뛰었어요 — 녹음은 다 남고, 회의록은 전체로 만들어요',
  },
} as const

export const NOTE_COPY = {
  label: '회의 메모',
  placeholder: '메모 · Enter로 남겨요 (Shift+Enter 줄바꿈)',
  live: '녹음 중 · 쓰기 시작한 시점에 꽂혀요',
  after: '회의가 끝난 뒤의 메모는 맨 끝에 붙어요',
  at: (seconds: number) => `${formatMeetingClock(seconds)}에 메모`,
  save: '남기기',
} as const

export const NOTES_COPY = {
  title: '메모',
  said: '그때 대화',
  pending: '회의록을 만들면 그때 오간 말이 같이 보여요',
  empty: '아직 메모가 없어요',
  noMeeting: '회의를 고르거나 녹음을 시작하면 여기에 메모를 남길 수 있어요',
  remove: (at: number) => `${formatMeetingClock(at)} 메모 지우기`,
  removed: '메모를 지웠어요',
} as const

export const SPEAKER_COPY = {
  // Speaker numbers start at 0 but are shown from 1, so speaker 0 reads as 화자 1.
  unnamed: (n: number) => `화자 ${n + 1}`,
  auto: ' (자동)',
  confirm: '맞아요',
  change: '바꾸기',
  name: '이름 붙이기',
  me: '이건 나',
  known: '아는 목소리',
  type: '이름 직접 쓰기…',
  // Expects the name with its particle already attached, such as "민수와". A bare name would give a
  // broken sentence.
  sameAs: (withParticle: string) => `${withParticle} 같은 사람`,
  // The order of the arguments matters. `merged` is the speaker whose menu was opened and whose
  // words move, and `kept` is the one picked in it. Swapping them would describe the opposite
  // merge.
  mergeQuestion: (merged: string, kept: string) => ({
    text: '두 사람의 말을 합칠까요?',
    detail: `‘${merged}’의 말이 모두 ‘${kept}’의 말이 돼요. 합친 뒤에는 되돌릴 수 없어요.`,
    answer: '합치기',
  }),
  confirmAll: '모두 맞아요',
  field: '이름',
  ok: '확인',
  cancel: '취소',
} as const
