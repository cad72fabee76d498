/*
 * Holds the Korean texts of the image app and those that the video app words differently. Texts
 * with a changing part are functions that only insert strings, so amounts and names must be
 * formatted before they are passed in. Both tab names come from `PANEL_COPY`, which keeps them
 * equal to the labels used there.
 */
import { PANEL_COPY } from '../rail/texts'

/**
 * A constant of its own because `closePanel` needs it too, and an object literal can't read its
 * own `tab` while it is being built.
 */
const TAB = PANEL_COPY.label.image

/** The texts of the image app's screens. */
export const IMG = {
  tab: TAB,
  pick: '그래프 고르기',
  views: '보기',
  make: '만들기',
  empty:
    '아직 그래프가 없어요. 대화에서 "광고 이미지 3안 만들어 줘"처럼 말하면 AI가 노드 그래프를 짜서 돌리고, 결과가 여기에 떠요.',
  oldPc: '이 PC의 pelmoria가 옛 버전이라 ImagePelmoria를 보여 줄 수 없어요 · PC 앱을 업데이트해 주세요',
  badGraph: (error: string) => `이 그래프 파일을 읽을 수 없어요 · ${error}`,

  run: '실행',
  runCost: (cost: string) => `실행 · 예상 ${cost}`,
  runFree: '실행 · 저장된 결과만 써요',
  // Differs from `runCost` by the added words that approval is needed.
  runOverCap: (cost: string) => `실행 · 예상 ${cost} · 승인 필요`,
  cancel: '실행 멈추기',
  notStopped: (why: string) =>
    `실행을 멈추지 못했어요 · 계속 돌면 돈이 더 들 수 있어요 · 다시 눌러 주세요 · ${why}`,
  clipsGoOn: (cost: string) => `계속 만드는 중 · 최대 ${cost}`,
  asked: 'PC에 승인 카드를 띄웠어요 · 승인하면 돌아요',
  // Takes one string, so several providers have to be joined by the caller.
  missingKeys: (providers: string) => `키가 없어요: ${providers} · PC의 앱 › ImagePelmoria에서 넣어 주세요`,
  where: '실행할 PC',
  here: '이 PC',
  pcOff: (name: string) => `${name} (꺼짐)`,

  save: '저장',
  saveRun: '저장하고 실행',
  discard: '되돌리기',
  saved: '저장했어요',
  conflict:
    'AI가 그사이 이 그래프를 고쳤어요. 고친 값은 남겨 뒀어요 — 다시 저장하면 AI의 새 그래프를 덮어써요.',

  // Spent and limit alternate, first for the day, then for the conversation. All four are strings,
  // so the compiler does not notice swapped arguments.
  spend: (today: string, day: string, conversation: string, cap: string) =>
    `오늘 ${today} / ${day} · 이 대화 ${conversation} / ${cap}`,
  overCap: {
    day: '하루 한도를 넘어요 · PC에서 승인해야 돌아요',
    conversation: '이 대화의 한도를 넘어요 · PC에서 승인해야 돌아요',
  },
  // The 5% is fixed in the wording and does not follow any setting; a changed rate has to be
  // changed here as well.
  credit: (part: string) => `pelmoria 크레딧 ${part} (원가 + 5%)`,
  // Starts with a separator because it continues another text and does not stand alone.
  creditLeft: (balance: string) => ` · 잔액 ${balance}`,
  runCredit: (cost: string) => `크레딧 ${cost}`,

  canvas: '노드 그래프',
  remake: '이 노드 다시 만들기',
  remakeHint: '같은 설정으로 새로 만들어요 (돈이 들어요)',
  model: '모델',
  nodePc: (name: string) => `‘${name}’에서 만들어요`,

  results: '결과',
  noResults: '아직 결과가 없어요',
  open: (file: string) => `${file} 크게 보기`,
  closePanel: `${TAB} 닫기`,
  log: '실행 기록',
  noRuns: '아직 실행한 적이 없어요',
  total: (cost: string) => `합계 ${cost}`,
  by: { ai: 'AI', person: '나' },

  toDoc: '문서에 넣기',
  toDocAll: '최근 결과를 문서에 넣기',
  docPut: (doc: string) => `문서 ‘${doc}’에 넣었어요`,
  toRoom: '방에 공유',
  roomPick: '어느 방에 올릴까요?',
  roomShared: (room: string) => `‘${room}’ 방에 올렸어요`,
  noRooms: '올릴 수 있는 방이 없어요',
  cancelPick: '취소',
} as const

/** The texts of the video app that differ from those of the image app. */
export const VID = {
  tab: PANEL_COPY.label.video,
  empty:
    '아직 영상 그래프가 없어요. 대화에서 "제품 소개 영상 5초짜리 2안 만들어 줘"처럼 말하면 AI가 노드 그래프를 짜서 돌리고, 결과가 여기에 떠요.',
  closePanel: `${PANEL_COPY.label.video} 닫기`,
  play: (file: string) => `${file} 재생`,
  loading: '영상을 받는 중…',
  oldPc: '이 PC의 pelmoria가 옛 버전이라 영상을 열 수 없어요 · PC 앱을 업데이트해 주세요',
  perClip: '/개',
  perSound: '/번',
  videoTile: '영상',
  audioTile: '소리',
} as const
