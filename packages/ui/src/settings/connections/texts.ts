/**
 * Holds the Korean wording for the connections screen, and a second table that gives the
 * application's own tool servers readable names. Both status and APP_TOOLS are Maps, because their
 * keys come from the engine as plain strings: get returns undefined for an unknown one, and the
 * caller then shows the raw value.
 */
export const CONNECTIONS_UI = {
  title: '타모 연결',
  lead: '타모가 지금 쓸 수 있는 서비스예요. claude.ai 커넥터는 타모가 쓰는 Claude 계정에 딸려 있어서, 계정이 바뀌면 달라질 수 있어요.',
  account: (label: string, email: string) => `Claude 계정 ${label} · ${email}`,
  ownLogin: '이 PC의 Claude 로그인',
  // Takes milliseconds since 1970 and formats them in the time zone of the device that shows the
  // page. The year is left out.
  checkedAt: (at: number) =>
    `${new Date(at).toLocaleString('ko-KR', { month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' })} 기준`,
  notYet: '타모가 이 앱을 켠 뒤 한 번 대답하면 여기에 보여요.',
  connectors: 'Claude 계정의 커넥터',
  noConnectors: '이 Claude 계정에 연결된 claude.ai 커넥터가 없어요',
  settling: 'claude.ai 커넥터를 확인하는 중이에요 · 타모가 켜지고 30초쯤 지나면 보여요',
  connectorAddress:
    '보내는 주소: 이 Claude 계정이 claude.ai 설정 › 커넥터에서 연결한 구글 계정이에요. 앱에서는 주소를 알 수 없어요.',
  google: '타모 전용 구글 계정',
  googleNone: '없어요 · 아래 "구글 계정"에서 추가하면 Claude 계정이 바뀌어도 이 주소로 메일을 보내요',
  googleRow: '메일 보내기·드라이브',
  appTools: '앱 도구',
  own: '내 MCP 서버',
  login: '로그인',
  loggingIn: '브라우저에서 로그인해 주세요',
  ownNeedsAuth: '로그인 버튼을 누르면 이 PC의 브라우저에서 로그인 화면이 열려요',
  loginFailed: (why: string) => `로그인하지 못했어요 · ${why}`,
  // The number counts what is hidden and not the total.
  more: (n: number) => `외 ${n}개`,
  idle: (n: number) => `연결 안 된 커넥터 ${n}개`,
  refresh: '새로 고침',
  needsAuth: 'claude.ai › 설정 › 커넥터에서 다시 연결해 주세요',
  status: new Map([
    ['connected', '연결됨'],
    ['needs-auth', '로그인 필요'],
    ['failed', '연결 실패'],
    ['pending', '연결 중'],
    ['disabled', '꺼짐'],
  ]),
} as const

/** The displayed names of the application's own tool servers. */
export const APP_TOOLS: ReadonlyMap<string, string> = new Map([
  ['pelmoria-browser', '브라우저 (레일)'],
  ['pelmoria-terminal', '터미널 (레일)'],
  ['pelmoria-desktop', '데스크톱 앱'],
  ['pelmoria-network', '팀 메시지'],
  ['pelmoria-ui', '채팅 카드'],
  ['pelmoria-image', 'ImagePelmoria·VideoPelmoria'],
  ['google', '구글 계정 (메일·드라이브)'],
])
