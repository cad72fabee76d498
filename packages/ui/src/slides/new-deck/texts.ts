export const NEW_DECK_COPY = {
  open: '새 덱',
  openHint: '빈 덱을 만들고, AI에게 슬라이드를 써 달라고 할 요청을 입력창에 넣어요',
  title: '새 덱',
  topic: '주제',
  topicPlaceholder: '예: 3분기 운영 회고',
  count: '장 수',
  audience: '청중 (선택)',
  audiencePlaceholder: '예: 경영진',
  tone: '분위기 (선택)',
  tonePlaceholder: '예: 차분하고 숫자 중심',
  theme: '테마',
  themeNew: '새로 만들기',
  themeOf: (title: string) => `${title} 덱 테마 따라 쓰기`,
  slug: '덱 이름',
  slugHint: '폴더 이름이 돼요 · 영어 소문자·숫자·-',
  submit: '만들고 입력창에 넣기',
  cancel: '취소',
  needTopic: '주제를 적어 주세요',
  badSlug: '덱 이름은 영어 소문자·숫자·-로 1–40자예요 (첫 글자는 소문자나 숫자)',
  taken: '이미 있는 덱 이름이에요 · 다른 이름을 써 주세요',
  badCount: (min: number, max: number) => `장 수는 ${min}–${max}장이에요`,
} as const

const THEME_LINK = '`<link rel="stylesheet" href="theme.css">`'

/** The lines of the request for the AI. `dir` is the new deck's folder. */
export const NEW_DECK_REQUEST = {
  opening: '새 발표자료를 SlidePelmoria 덱으로 만들어 줘.',
  folder: (dir: string) =>
    `- 덱 폴더: \`${dir}/\` — 이미 만들어 뒀어요(\`deck.json\`: 제목과 1920×1080 크기). 캔버스(.pelmoria/design)에는 쓰지 마.`,
  topic: (topic: string) => `- 주제: ${topic}`,
  count: (count: number, dir: string, first: string, last: string) =>
    `- 장 수: ${count}장 — 한 장 = 완결된 HTML 파일 하나, \`${dir}/${first}.html\` … \`${dir}/${last}.html\` (이름 순서가 슬라이드 순서)`,
  audience: (audience: string) => `- 청중: ${audience}`,
  tone: (tone: string) => `- 분위기: ${tone}`,
  copiedTheme: (theme: string) =>
    `- 테마: \`.pelmoria/slides/${theme}/theme.css\`를 이 덱 폴더의 \`theme.css\`로 복사해 쓰고(\`layouts/\`가 있으면 그것도 복사), 모든 장에서 ${THEME_LINK}로 링크해 줘.`,
  newTheme: (dir: string) =>
    `- 테마: 새로 만들어 줘. 먼저 \`${dir}/theme.css\`를 쓰고(디자인 시스템이 있으면 그 토큰에서) 모든 장에서 ${THEME_LINK}로 링크해 줘. \`${dir}/layouts/\`에 레이아웃 3–5개도 같이 써 줘.`,
  notes: (dir: string) =>
    `- 발표자 메모는 장마다 \`<aside data-notes>…</aside>\`로 넣어 줘. 그림은 \`${dir}/assets/\`에 두고 \`assets/파일\`로 써 줘.`,
  closing: '- 1번 장부터 차례로 써 줘. SlidePelmoria가 이 덱으로 열려 있어서 쓰는 대로 보여요.',
} as const
