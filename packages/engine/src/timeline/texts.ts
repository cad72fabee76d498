import { TIMELINE_EXPORT_DIR, TIMELINE_MAX_TRACKS } from '@pelmoria/contract'

export const TIMELINE_COPY = {
  badName: '타임라인 이름으로 쓸 수 없어요 · 경로 없이 이름만 주세요',
  missing: (name: string) => `"${name}" 타임라인이 없어요`,
  notJson: (name: string) => `"${name}" 타임라인이 JSON이 아니에요`,
  errors: (count: number) => `타임라인에 오류가 ${count}개 있어요 · 먼저 고쳐 주세요 (timeline check)`,
  empty: '타임라인에 클립이 없어요',

  times: '시각(at)은 1–8개의 0 이상 숫자(초)여야 해요',
  width: '폭(width)은 16–1280 사이 숫자여야 해요',
  noFrames: (tail: string) => `ffmpeg가 프레임을 만들지 못했어요${tail && ` · ${tail}`}`,

  exported: '내보내기',
  link: `내보내기 폴더(${TIMELINE_EXPORT_DIR})가 링크라서 쓰지 않았어요`,
  superseded: '같은 타임라인의 새 내보내기가 시작돼서 멈췄어요',
  tooManyClips:
    '클립이 너무 많아서 ffmpeg에 한 번에 넘길 수 없어요 · 클립을 줄이거나 타임라인을 둘로 나눠 주세요',

  tracksFull: `트랙이 이미 ${TIMELINE_MAX_TRACKS}개라서 자막 트랙을 더할 수 없어요`,
  changed: '타임라인이 그사이 바뀌어서 쓰지 않았어요 · 다시 불러 주세요',
}

/** Error texts for a medium or a subtitle file that cannot be used. */
export const MEDIA_COPY = {
  unknown: (key: string) => `타임라인에 media "${key}"가 없어요`,
  noResult: (graph: string, node: string) => `그래프 "${graph}"의 노드 "${node}" 결과가 아직 없어요`,
  badPath: '경로를 쓸 수 없어요',
  link: '경로에 링크가 있어서 읽지 않았어요',
  missing: '파일이 없어요',
  notFile: '파일이 아니에요',
  tooBig: '파일이 너무 커요 (512MB까지)',
  notMedia: '영상·소리·이미지 파일이 아니에요',
  damaged: '손상된 파일이에요',
  badPicture: '움직이는 이미지이거나 손상된 파일이에요',
  noSound: '이 원본에는 소리가 없어요',
  unheard: (line: string) => `ffmpeg가 소리를 읽지 못했어요${line && ` · ${line}`}`,

  srtPath: '자막 파일 경로를 쓸 수 없어요 · 이 대화 폴더 안의 .srt 파일이어야 해요',
  srtMissing: '자막 파일이 없어요',
  fps: 'fps를 쓸 수 없어요',
}
