/**
 * Holds the wording of the tool settings. `names` is looked up by tool id, so a new tool needs an
 * entry here. `onCount(3, 8)` gives "3/8 켜짐".
 */
export const TOOLS_COPY = {
  title: '프로젝트별 도구(MCP)',
  lead: '새 대화부터 적용돼요. 끈 도구는 AI가 이름만 알고 있어서, 필요하면 켜 달라고 말해요.',
  connectors: '외부 커넥터',
  connectorsLine: 'claude.ai 커넥터(Notion·Figma 등)와 내가 설치한 MCP 서버. 켜면 매 호출에 토큰이 더 들어요',
  names: {
    browser: '브라우저',
    ui: '화면 카드',
    google: '구글 메일·드라이브',
    terminal: '터미널',
    desktop: '데스크톱 앱 조작',
    image: '이미지·영상 도구',
    tax: '세금 장부',
  },
  onCount: (on: number, all: number) => `${on}/${all} 켜짐`,
  unavailable: '이 PC에서는 쓸 수 없어요 (앱 설치·계정 연결이 필요해요)',
  failed: (why: string) => `바꾸지 못했어요 · ${why}`,
} as const
