import { type OrderState, withParticle } from '@pelmoria/contract'
import { SCREEN_NAMES } from '../texts/screens'

const dateAndTime = (at: number): string => new Date(at).toLocaleString('ko-KR')

const ERRORS: [RegExp, string][] = [
  [/^off_here$/, '현장에서 꺼 둬서 하지 않았어요'],
  [/^refused: unknown_action/, '그 에이전트가 모르는 일이에요 — 에이전트를 업데이트해야 해요'],
  [/^refused: not_allowed/, '그 PC의 허용 목록(allow.toml)에 없는 이름이에요'],
  [/^refused: unsupported_here/, '그 PC의 운영체제에서는 할 수 없는 점검이에요'],
  [/^result_too_large$/, '보고가 너무 커서 받지 않았어요'],
]

export const DISPATCH_UI = {
  title: SCREEN_NAMES.dispatch,
  lead: '내 원격 PC에 깐 파견 에이전트에게 지시를 보내고 보고를 받아요. 지금은 읽기만 하는 점검만 보낼 수 있어요 — PC를 바꾸는 일은 승인 카드와 함께 다음 단계에 들어와요.',
  remoteLead:
    '에이전트와 지시를 보고, 에이전트를 끊을 수 있어요. 에이전트 추가·승인·점검 보내기는 중앙 PC에서 해요.',
  olderPc:
    '이 PC의 pelmoria가 아직 휴대폰에서 지시함을 보여 주지 않아요 — PC 앱을 업데이트하면 여기서도 볼 수 있어요.',
  loading: '지시함을 읽는 중…',
  agents: '에이전트',
  noAgents: '아직 연결한 에이전트가 없어요.',
  add: '에이전트 추가',
  addLead:
    '원격 Windows PC에서 관리자 PowerShell을 열고 아래 한 줄을 붙여 넣으세요 — 프로그램을 받아 서비스로 깔고 이 PC에 연결을 요청해요. 코드는 10분 동안 한 번만 쓸 수 있어요.',
  addName: '"PC 이름"은 지시함에 보일 이름으로 바꾸세요.',
  noCommand:
    '설치 명령을 만들 수 없어요 — 이 빌드에 에이전트를 받을 주소가 없거나 코드의 모양이 달라요. 연결 코드는 아래와 같아요.',
  codeUntil: (at: number) =>
    `${new Date(at).toLocaleTimeString('ko-KR', { hour: '2-digit', minute: '2-digit' })}까지`,
  centralFp: '이 컴퓨터(중앙)의 지문 — 그 PC 화면에도 같은 값이 떠요',
  pending: '연결 요청',
  pendingRemote: '중앙 PC의 지시함에서 지문을 대조하고 승인하세요.',
  compare: '그 PC 화면에 뜬 지문과 같을 때만 승인하세요.',
  allow: '승인',
  deny: '거절',
  online: '온라인',
  offline: '오프라인',
  revoked: '끊김',
  revokedAt: (at: number) => `끊김 ${dateAndTime(at)}`,
  offHere: '현장에서 꺼 둠',
  allowBroken: '허용 목록을 못 읽음',
  fingerprint: '지문',
  lastSeen: (at: number | null) => (at === null ? '아직 연락 없음' : `마지막 연락 ${dateAndTime(at)}`),
  pick: '점검',
  diagnose: '점검 보내기',
  needsName: (kind: string) => `그 PC의 허용 목록(allow.toml)에 ${withParticle(kind, '이')} 없어요`,
  host: '대상',
  service: '서비스',
  app: '앱',
  log: '기록',
  logs: { System: '시스템', Application: '응용 프로그램' },
  count: '개수',
  countOf: (count: string) => `${count}개`,
  lines: '줄 수',
  linesOf: (lines: string) => `${lines}줄`,
  revoke: '끊기',
  revokeConfirm: (name: string) => ({
    text: `'${name}' 에이전트를 끊을까요?`,
    detail:
      '지금 연결이 바로 끊기고, 하고 있던 지시는 취소돼요. 이 에이전트는 다시 들어올 수 없어요 — 다시 쓰려면 그 PC에서 새 코드로 다시 연결해야 해요.',
  }),
  orders: '지시',
  noOrders: '보낸 지시가 없어요.',
  retried: '다시 보낸 지시',
  sentTo: (agent: string, at: number) => `${agent} · ${dateAndTime(at)}`,
  confirm: '확인',
  close: '닫기',
  unknownAgent: '알 수 없는 에이전트',
  state: {
    sent: '보냄',
    received: '받음',
    reported: '보고',
    failed: '실패',
    confirmed: '확인',
    closed: '닫음',
    cancelled: '취소',
    expired: '기한 지남',
  } satisfies Record<OrderState, string>,
  error: (error: string) => ERRORS.find(([form]) => form.test(error))?.[1] ?? error,
}
