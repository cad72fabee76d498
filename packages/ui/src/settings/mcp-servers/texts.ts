/**
 * Holds the Korean wording for adding, signing in to and removing remote MCP servers. Plain
 * strings are shown as they are, while the functions put an account, a server name or a failure
 * reason into the sentence, so callers pass the bare value.
 */
export const MCP_UI = {
  title: '내 MCP 서버',
  lead: '원격 MCP 서버(HTTP·SSE)를 추가하고 로그인해요. 터미널의 claude mcp add --transport http와 /mcp › Authenticate와 같아요.',
  connectorsNote:
    '모든 프로젝트에 추가한 서버는 프로젝트별 도구에서 "외부 커넥터"를 켠 대화에서 쓰여요. 이 프로젝트에만 추가한 서버는 늘 쓰여요.',
  account: (label: string, email: string) =>
    `로그인은 Claude 계정 ${label} · ${email}에 저장돼요. 다른 계정으로 바뀌면 다시 로그인해야 할 수 있어요.`,
  ownAccount: '로그인은 이 PC의 Claude 로그인에 저장돼요.',
  none: '추가한 서버가 없어요',
  everywhere: '모든 프로젝트',
  command: '터미널에서 추가한 명령 서버',
  name: '이름',
  namePlaceholder: '예: kat',
  url: '주소',
  urlPlaceholder: 'https://…/mcp',
  transport: '연결 방식',
  scope: '범위',
  add: '추가',
  adding: '추가하는 중',
  login: '로그인',
  loggingIn: '브라우저에서 로그인해 주세요',
  loggedIn: (name: string) => `${name}에 로그인했어요. 새 대화부터 쓸 수 있어요.`,
  remove: '삭제',
  removeConfirm: (name: string) =>
    `${name} 서버를 지울까요? 이 서버를 쓰던 대화는 다음에 시작할 때부터 쓰지 못해요.`,
  failed: (why: string) => `하지 못했어요 · ${why}`,
} as const
