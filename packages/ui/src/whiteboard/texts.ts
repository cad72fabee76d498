/*
 * Holds the Korean wording of the whiteboard: `BOARD_COPY` mainly for the screen, `BOARD_WORDS`
 * mainly for generated text. Entries that need a name, count or reason are functions. Some words
 * serve both, so changing the owner or due label also changes the Markdown export.
 */
import type { NoteColor } from './board-file'

export const BOARD_COPY = {
  empty:
    '아직 화이트보드가 없어요. 새로 만들거나, 대화에서 "화이트보드로 아이디어 정리해 줘"라고 하면 AI가 메모를 붙여요.',
  create: '새 화이트보드',
  newName: '새 화이트보드',
  plan: '일정',
  addNote: '메모',
  newNote: '새 메모',
  full: (max: number) => `메모는 화이트보드 하나에 ${max}개까지 붙일 수 있어요`,
  toDoc: '문서로',
  toSlides: '슬라이드로',
  toSlidesAsk: (file: string) =>
    `화이트보드 ${file}의 내용을 SlidePelmoria 발표자료로 만들어 줘. 새 덱 폴더 .pelmoria/slides/<덱 이름>/에 deck.json({"title": …})과 한 장 = HTML 파일 하나(01.html, 02.html …)로, 묶음마다 한 장씩. 캔버스(.pelmoria/design)에는 쓰지 마.`,
  // `writeDoc` builds this text again to ask whether the warning is shown, so the same name must
  // give the same string.
  docThere: (name: string) =>
    `'${name}' 문서가 이미 있어요. 거기서 고친 글은 사라져요 — 다시 누르면 화이트보드로 덮어써요.`,
  docMade: (name: string) => `문서 ${name}로 만들었어요`,
  selected: (n: number) => `메모 ${n}개 고름`,
  ask: 'AI에게 묻기',
  group: '묶기',
  groupTitle: '새 묶음',
  remove: '지우기',
  removed: (n: number) => `메모 ${n}개를 지웠어요`,
  unreadable: (why: string) =>
    `이 화이트보드를 읽지 못했어요 · ${why}. AI에게 고쳐 달라고 하거나 파일을 확인해 주세요.`,
  planEmpty:
    '담당자나 기한이 있는 메모가 없어요. 메모를 두 번 눌러 담당자와 기한을 적거나, AI에게 "할 일로 나눠 담당자와 날짜를 붙여 줘"라고 해 보세요.',
  text: '메모 내용',
  owner: '담당',
  due: '기한',
  done: '완료',
  color: '색',
  inGroup: '묶음',
  noGroup: '없음',
  close: '닫기',
  changed: 'AI가 바꿈',
  colorName: {
    yellow: '노랑',
    green: '연두',
    purple: '보라',
    pink: '분홍',
    red: '빨강',
    gray: '회색',
  } satisfies Record<NoteColor, string>,
} as const

/** Fixed texts of a whiteboard's Markdown document, and of the question to the AI about selected notes. */
export const BOARD_WORDS = {
  untitled: '화이트보드',
  notes: '메모',
  otherNotes: '그 밖의 메모',
  emptyNote: '(빈 메모)',
  planHead: '| 할 일 | 담당 | 기한 | 완료 |',
  // `n` is the number of notes listed below this line.
  picked: (file: string, n: number) => `화이트보드 ${file}에서 고른 메모 ${n}개:`,
  // Starts with a space because it is appended directly to the note's text.
  pickedGroup: (title: string) => ` (묶음: ${title})`,
  pickedRequest: '이 메모들만 대상으로: ',
} as const
