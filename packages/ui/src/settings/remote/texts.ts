/*
 * Holds the Korean texts about the account, this PC's name, the main computer and remote access.
 * Most entries are fixed strings; the functions build a sentence around an email, a count or a
 * device label. `relay` is checked against `RelayState`, so a state without a text fails to
 * compile.
 */
import { type RelayState, SIGN_IN_FIRST, withParticle } from '@pelmoria/contract'

export const REMOTE_COPY = {
  link: 'pelmoria 계정·다른 기기',
  accountTitle: 'pelmoria 계정',
  accountLead: '로그인하면 태블릿·폰의 pelmoria에서 이 PC를 고를 수 있어요.',
  signIn: 'pelmoria에 로그인',
  signingIn: '브라우저에서 로그인을 마쳐 주세요',
  signOut: '로그아웃',
  // Uses `||`, so an empty email falls back to the fixed words just as null does.
  signedInAs: (email: string | null) => `${withParticle(email || '로그인됨', '으로')} 로그인했어요`,
  nameTitle: '이 PC 이름',
  nameLead: '태블릿·폰의 PC 목록과 팀 방에서 이 이름으로 보여요.',
  nameSave: '저장',
  nameSaved: '저장했어요',
  mainTitle: '메인 컴퓨터',
  mainLead:
    '같은 프로젝트(같은 GitHub 저장소)가 여러 컴퓨터에 있으면, 그 프로젝트의 PM은 메인 컴퓨터에서만 돌고 알림도 거기서만 와요. 메인 컴퓨터가 꺼져 있어도 다른 컴퓨터가 대신 돌리지 않아요. 한 컴퓨터에만 있는 프로젝트는 그 컴퓨터에서 돌아요.',
  makeMain: '메인 컴퓨터로',
  isMain: '이 컴퓨터가 메인 컴퓨터예요',
  remoteTitle: '다른 기기에서 쓰기',
  remoteLead:
    '켜면 같은 계정으로 로그인한 태블릿·폰에서 이 PC의 타모와 프로젝트 대화를 쓸 수 있어요. 처음 연결하는 기기는 이 PC에서 한 번 허락해요. 내용은 이 PC와 그 기기 사이에서만 열려요.',
  on: '켜짐',
  off: '꺼짐',
  needsSignIn: SIGN_IN_FIRST,
  relay: {
    off: '',
    connecting: '연결하는 중…',
    online: '연결 준비됨',
    error: '연결하지 못했어요 — 잠시 뒤 다시 해요',
  } satisfies Record<RelayState, string>,
  devices: (count: number) => `연결된 기기 ${count}대`,
  pairAgain: '다른 PC에서 옮겨 온 데이터예요. 쓰던 기기는 이 PC와 다시 연결해 주세요.',
  connected: '지금 연결됨',
  revoke: '해제',
  revokeConfirm: (label: string) =>
    `${label}의 연결을 해제할까요? 그 기기에서 다시 쓰려면 이 PC에서 다시 허락해야 해요`,
} as const
