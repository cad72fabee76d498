/**
 * Holds the Korean messages of the basic node kinds: fixed sentences for faults of an input
 * picture or a document, and functions that fill picture counts into a sentence.
 */
export const BASE_COPY = {
  noPath: '입력 이미지의 경로(path)가 비어 있어요',
  outside: '입력 이미지는 이 대화의 폴더 안에 있어야 해요',
  link: '입력 이미지 경로에 링크가 있어서 읽지 않았어요',
  missing: '입력 이미지를 찾지 못했어요 · 지워졌거나 옮겨졌을 수 있어요',
  notFile: '입력 이미지가 파일이 아니에요',
  tooBig: '입력 이미지가 너무 커요 (25MB까지)',
  wrongType: '입력 파일이 PNG·JPEG·WebP 이미지가 아니에요',
  noDoc: '이 실행에서는 문서에 넣을 수 없어요',
}

export const tooManyPictures = (model: string, most: number): string =>
  `${model}은(는) 입력 이미지를 ${most}장까지 받아요`

export const fewerMade = (asked: number, made: number): string => `${asked}장 중 ${made}장만 만들었어요`
