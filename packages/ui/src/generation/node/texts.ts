/** The labels of parameters. A parameter without a label is shown by its key. */
const PARAM: Readonly<Record<string, string>> = {
  text: '프롬프트',
  prompt: '추가 지시',
  path: '파일 경로',
  size: '크기',
  quality: '품질',
  n: '장 수',
  background: '배경',
  aspect_ratio: '비율',
  image_size: '해상도',
  width: '가로(px)',
  height: '세로(px)',
  mode: '맞추기',
  aspect: '비율',
  x: 'x',
  y: 'y',
  name: '파일 이름',
  doc: '문서 이름',
  pass: '패스(color·depth·normal)',
  fps: 'fps',
  align: '정렬',
  feather: '가장자리 부드럽게(px)',
  duration: '길이(초)',
  resolution: '해상도',
  ratio: '비율',
  audio: '소리',
  num_frames: '프레임 수',
  start: '시작(초)',
  end: '끝(초)',
  seconds: '길이(초)',
  voice: '목소리',
  language: '언어',
  instrumental: '연주곡만',
  keep_audio: '원래 소리 두기',
  script: 'Blender 스크립트 (파이썬)',
  template: '템플릿',
  engine: '렌더 엔진',
  frames: '프레임 수',
}

export const paramLabel = (key: string): string => (Object.hasOwn(PARAM, key) ? String(PARAM[key]) : key)

export const NODE_COPY = {
  /** The label of the parameter "text" in a node that draws letters. In other nodes that parameter is a prompt. */
  letters: '글자',
  price: { free: '무료 · 이 PC GPU', picture: '/장', noKey: '키 없음' },
} as const
