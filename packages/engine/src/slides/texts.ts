/*
 * Holds the Korean messages that people see when work on decks, slides, imports or remote viewing
 * is refused or fails. Limits and folder names are filled in from the contract's constants, so the
 * wording follows when those change.
 */
import { DESIGN_DIR, MAX_DECK_TITLE, MAX_FRAME_NAMES, MAX_SLIDES, SLIDES_DIR } from '@pelmoria/contract'

export const DECK_COPY = {
  badName: '덱 이름은 영문 소문자·숫자·-로 40자까지예요',
  badTitle: `덱 제목은 ${MAX_DECK_TITLE}자까지예요`,
  badSize: '덱 크기가 올바르지 않아요',
  taken: '같은 이름의 덱이 이미 있어요',
  noDeck: '덱을 찾지 못했어요',
  noFolder: `덱 폴더(${SLIDES_DIR})에 쓸 수 없어요`,
  full: `한 덱에는 슬라이드가 ${MAX_SLIDES}장까지예요`,
  noTrash: `지운 덱을 찾지 못했어요 · 휴지통(${SLIDES_DIR}/.trash)을 확인해 주세요`,
  noName: '새 덱 이름을 정하지 못했어요',
  // "Q3" becomes "Q3 사본". The suffix adds three characters, and the title's maximum length is not
  // checked here.
  copyTitle: (title: string) => `${title} 사본`,
} as const

export const SLIDE_COPY = {
  slideBad: '이 슬라이드는 바꿀 수 없어요',
  slideNoMeta: '슬라이드 머리(meta pelmoria-frame)가 없어 바꿀 수 없어요',
  slideNoLayout: '이 레이아웃을 찾지 못했어요',
  slideNoTrash: '지운 슬라이드를 찾지 못했어요 · 휴지통(.trash)을 확인해 주세요',
} as const

export const IMPORT_COPY = {
  noDeck: '가져올 덱을 캔버스에서 찾지 못했어요',
  tooMany: `한 덱에는 슬라이드가 ${MAX_SLIDES}장까지라 가져올 수 없어요`,
  noFolder: `캔버스 폴더(${DESIGN_DIR})를 읽거나 옮길 수 없어요`,
  noName: DECK_COPY.noName,
  failed: '가져오지 못했어요 · 캔버스의 덱은 그대로예요',
} as const

export const REMOTE_COPY = {
  badNames: `슬라이드는 한 번에 ${MAX_FRAME_NAMES}장까지 받을 수 있어요`,
  noPicture: '덱 폴더 안의 그림 파일만 보여 줄 수 있어요',
} as const
