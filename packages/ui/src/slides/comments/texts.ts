import type { FrameComment } from '@pelmoria/contract'

export const COMMENT_COPY = {
  mode: '코멘트',
  modeHint: '요소를 누르거나 영역을 끌어 코멘트를 남겨요 · 슬라이드 파일에 남아요 (C)',
  count: (n: number) => `코멘트 ${n}`,
  countHint: '이 덱의 코멘트 목록',
  thumb: (n: number) => `코멘트 ${n}개`,
  placeholder: '이 부분에 남길 말을 적어요 · ⌘Enter로 저장',
  onRegion: '영역',
  save: '저장',
  cancel: '취소',
  change: '고치기',
  remove: '지우기',
  removeOne: (n: number) => `${n}번 코멘트 지우기`,
  pin: (n: number, text: string) => `코멘트 ${n}: ${text}`,
  noElement: '이 요소에는 코멘트를 달 수 없어요 · 영역을 끌어 남겨 주세요',
  moved: '그사이 이 장이 바뀌어 고른 곳을 찾지 못했어요 · 다시 골라 주세요',
  gone: '요소가 없어졌어요',
  list: '코멘트',
  slide: (n: number) => `${n}번 슬라이드`,
  empty: '아직 코멘트가 없어요 · 코멘트(C)에서 요소를 누르거나 영역을 끌어 남겨요',
  ask: 'AI에게 반영 요청',
  askHint: '요청 글을 입력창에 넣어요 · 보내기는 직접 눌러요',
  close: '닫기',
}

export const commentPrompt = (deck: string, count: number): string =>
  `덱 ${deck}의 코멘트 ${count}개를 반영하고, 반영한 pmx-comment 주석은 지워 줘`

/** The comment's time, followed by its place if that is a region or an element that is gone. */
export const whenOf = ({ ts, region, at }: FrameComment): string => {
  const date = new Date(ts)
  if (Number.isNaN(date.getTime())) return ''
  const when = `${date.getMonth() + 1}월 ${date.getDate()}일 ${date.toTimeString().slice(0, 5)}`
  if (region) return `${when} · ${COMMENT_COPY.onRegion}`
  return at === null ? `${when} · ${COMMENT_COPY.gone}` : when
}
