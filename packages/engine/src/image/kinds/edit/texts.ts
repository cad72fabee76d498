/*
 * Holds the Korean messages for unusable font files, missing pictures and numbers that do not
 * match. Some font faults share one wording, so the message alone does not tell them apart.
 */
import { FONT_COPY } from '../../fonts/texts'

const FONT_TYPE = '글꼴 파일은 .ttf·.otf·.ttc여야 해요'

export const FONT_FILE_COPY = {
  wrongType: FONT_TYPE,
  noPath: FONT_TYPE,
  outside: '글꼴 파일은 이 대화의 폴더 안에 있어야 해요',
  link: '글꼴 파일 경로에 링크가 있어서 읽지 않았어요',
  missing: '글꼴 파일을 찾지 못했어요',
  notFile: FONT_COPY.unreadable,
  tooBig: FONT_COPY.unreadable,
}

export const EDIT_COPY = {
  unlikeCounts: '여러 장 들어온 입력끼리 장 수가 달라요 · 한 장이거나 모두 같은 수여야 해요',
  noPicture: '앞 단계에서 온 이미지가 없어요',
}

export const maskCountError = (images: number, masks: number): string =>
  `이미지 ${images}장과 마스크 ${masks}장을 짝지을 수 없어요 (한 장이거나 같은 수여야 해요)`
