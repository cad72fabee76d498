export const PICKED_COPY = {
  list: '첨부한 요소',
  remove: (label: string) => `${label} 빼기`,
  editorHint: (label: string) => `슬라이드 편집기 · ${label}`,
  sent: (count: number) => (count > 0 ? `요소 ${count}개 첨부` : '슬라이드 편집기 위치 첨부'),
  region: '영역',
  self: 'pelmoria',
  deck: (deck: string) => `덱 ${deck}`,
  elements: (count: number) => `요소 ${count}개`,
} as const

export const SELF_PICK_COPY = {
  button: 'pelmoria 화면 요소 선택',
  picking: 'pelmoria 화면에서 요소를 눌러 고르세요 · Esc로 취소',
} as const

const DESIGN_FOLDER = '.pelmoria/design'
const SLIDES_FOLDER = '.pelmoria/slides'

/** Texts for the agent, which are written into the message. */
export const PICKED_WORDS = {
  look: '이 요소를 봐 주세요.',
  applyNotes: '캔버스에 남긴 메모를 모두 반영해 주세요.',
  /** In the order in which the message names them. */
  places: { page: '내장 브라우저', app: '앱 창', self: 'pelmoria 화면', canvas: '캔버스' },
  and: (word: string) => `${word}${/[창면]$/.test(word) ? '과' : '와'}`,
  heading: (places: string, count: number) => `${places}에서 사용자가 고른 요소 ${count}개예요.`,
  /** Names the folder, since this conversation's agent may not know it: another one may have begun the designs. */
  canvasPictures: ` 이 PC의 그림은 ${DESIGN_FOLDER}/assets/에 둔 것만 캔버스에 보여요 (<img src="assets/파일 이름">).`,

  page: '. 페이지: ',
  canvas: (frame: string) => `캔버스 ${DESIGN_FOLDER}/${frame}`,
  self: 'pelmoria 화면 (이 앱 자신의 UI, packages/ui)',
  app: (app: string) => `앱 창 ${app}`,
  note: (note: string) => `메모: ${note}`,
  region: (box: string) => `영역: ${box} (화면 CSS px, 왼쪽 위 기준)`,
  regionText: (text: string) => `영역 안 글자: ${text ? `"${text}"` : '(없음)'}`,
  appPath: (path: string) => `접근성 경로·창 안 위치(pt, 창 왼쪽 위 기준): ${path}`,
  selector: (selector: string) => `선택자: ${selector}`,
  element: (tag: string) => `요소: ${tag}`,
  screenshot: (n: number) => `스크린샷: 첨부 이미지 ${n}번`,
  html: 'HTML:',

  editor: '슬라이드 편집기에서 사용자가 지금 보는 곳이에요.',
  slide: (deck: string, slide: string | null) =>
    `덱: ${deck} · 장: ${slide ? `${SLIDES_FOLDER}/${deck}/${slide}` : `(아직 장이 없어요 · 덱 폴더 ${SLIDES_FOLDER}/${deck}/)`}`,
  chosen: (n: number) =>
    `고른 요소 ${n}개 (at = 그 장 파일에서 요소의 시작 태그가 시작하는 글자 위치, 편집기의 data-pmx-at):`,
} as const
